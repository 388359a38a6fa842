import { formatBeijingTime } from '#web/shared/format/serviceTime.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';

export const certificationStates = {
  pending: '待核验',
  approved: '有效',
  rejected: '未通过',
  locked: '未解锁',
  eligible: '可参加考核',
  submitted: '待实操评审',
  not_submitted: '未提交',
  needs_more: '待补充',
  suspended: '已暂停',
};

export const recordKinds = {
  refund: '退款处理',
  request: '用户目标',
  responsibility: '服务责任',
  quote: '服务方案',
  budget_confirmed: '预算已确认',
  discussion: '群内沟通',
  question: '用户提问',
  prompt: '提问示范',
  explanation: '白话解释',
  ai_result: 'AI 结果',
  action: '落地待办',
  followup: '回访',
  delivery: '交付',
  trial: '用户试用',
  revision: '修改要求',
  accepted: '用户验收',
  cancel: '取消',
  dispute: '争议',
  handoff_requested: '请求交接',
  private_note: '私密工作记录',
};

export const ledgerKinds = {
  purchase: '购买消费积分',
  reserve: '预留预算',
  quote_release: '重新确认释放',
  charge: '服务扣费',
  release: '释放余量',
  service_income: '服务收益',
  redeem: '收益兑换',
  cancel_release: '取消释放',
  purchase_refund: '未用积分退款',
  service_refund: '服务退款',
  refund_recovery: '退款收益冲回',
  refund_debt: '退款待追回',
  refund_debt_offset: '新收益抵扣退款',
  refund_debt_repaid: '归还退款款项',
};

export const labelOf = (labels: Readonly<Record<string, string>>, word: string): string =>
  Object.hasOwn(labels, word) ? labels[word] || '—' : stateInWords(word, '—');

/** A certificate holds through its last day in China. */
export function isValid(status: string, expires: string, now: Date): boolean {
  const [lastDay = ''] = /^\d{4}-\d\d-\d\d/.exec(expires) ?? [];
  return status === 'approved' && (lastDay === '' || lastDay >= formatBeijingTime(now).slice(0, 10));
}

export const certificationLabel = (status: string, expires: string, now: Date): string =>
  status === 'approved' && !isValid(status, expires, now) ? '已到期' : labelOf(certificationStates, status);
