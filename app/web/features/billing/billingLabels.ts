import { stateInWords } from '#web/shared/format/statusLabels.ts';

/** Every state, kind, role, tier and source that the page names. */
const labels = new Map(
  Object.entries({
    paid: '已支付',
    completed: '已完成',
    active: '生效中',
    queued: '排队中',
    budget_paused: '预算已暂停',
    pending_review: '用量待核验',
    cancel_requested: '取消处理中',
    pending: '待处理',
    approved: '已通过',
    rejected: '未通过',
    pending_payment: '待支付',
    awaiting_payment: '待支付',
    scheduled: '下期生效',
    refunded: '已退款',
    partially_refunded: '部分退款',
    refund_pending: '退款审核中',
    cancelled: '已取消',
    running: '执行中',
    reserved: '已预占',
    failed: '失败',
    expired: '已到期',
    available: '可使用',
    used: '已使用',

    product_refund: '商品退款',
    product_purchase: '商品付款凭据',
    cash_purchase: '购买积分充值',
    cash_reserve: '购买积分预占',
    cash_release: '购买积分释放',
    cash_consume: '购买积分消费',
    cash_purchase_refund: '未用积分退钱包',
    package_grant: '套餐权益发放',
    entitlement_expire: '套餐权益到期',
    failure_compensation: '故障补偿权益',
    job_final: '任务最终扣点',
    job_review: '用量复核处理',
    refund_review: '售后退款处理',
    subscription_grant: '套餐额度发放',
    plan_purchase: '套餐购买',
    cash_spend: '购买积分消费',
    cash_refund: '购买积分退回',
    recharge: '购买积分充值',
    card_redeem: '短窗卡生效',
    job_reserve: '任务预占',
    job_charge: '任务扣点',
    job_release: '预占释放',

    gift: '赠送卡',
    purchased: '购买卡',
    paid_card: '购买卡',

    personal: '个人',
    team: '团队',
    owner: '管理员',
    admin: '管理员',
    member: '成员',

    light: '轻量',
    standard: '标准',
    advanced: '高阶',

    wallet: '现金钱包',
    points: '购买积分',
    cash: '购买积分',
    package: '套餐AI积分',
    compensation: '补偿AI权益',
  }),
);

/** Of what the table lacks only words are shown, not the service's codes. */
export const billingLabel = (word: string): string => labels.get(word) ?? stateInWords(word, word ? '其他' : '—');

/** What is under way, what waits for somebody, what arrived and what did not. The rest is over. */
const tones: Readonly<Record<string, readonly string[]>> = {
  'is-info': ['queued', 'running', 'reserved', 'cancel_requested', 'scheduled'],
  'is-warning': ['budget_paused', 'pending_review', 'pending', 'pending_payment', 'awaiting_payment', 'refund_pending'],
  'is-success': ['paid', 'completed', 'active', 'approved', 'available'],
  'is-error': ['failed', 'rejected'],
};

export const billingTone = (status: string): string => Object.keys(tones).find((tone) => tones[tone]?.includes(status)) ?? '';
