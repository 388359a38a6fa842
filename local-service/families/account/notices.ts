import { demoTasks } from '#local-service/families/tasks/demo/stories.ts';

export interface NoticeText {
  readonly noticeTitle: string;
  readonly noticeBody?: string;
  /** The tag beside the title. */
  readonly noticeType?: string;
  /** What the notice leads to. */
  readonly refBizType: string;
  readonly refBizId?: bigint;
}

/** Newest first; more than one page of them. */
export const seededNotices: readonly NoticeText[] = [
  notice(
    '任务',
    'node_match_push',
    '有新的节点与你匹配',
    '「社区养老服务小程序原型设计」的首页流程节点与你的能力相符，请在 48 小时内处理。',
  ),
  notice(
    '任务',
    'task_progress',
    '节点交付待验收',
    '陈屿提交了「跨境电商独立站商品文案整理与翻译」第二节点的交付 V2。',
    demoTasks.copywriting.id,
  ),
  notice('钱包', 'withdraw', '提现已到账', '你申请的 ¥1,200.00 已转入微信零钱。'),
  notice('能力', 'user_capability', '能力卡审核通过', '「独立站商品文案与翻译服务」已在能力市场展示。'),
  notice('社区', 'community_comment', '有人回复了你的评论', '赵可：看板的周汇总口径可以再细分到门店。'),
  notice('任务', 'task_progress', '节点已验收', '「季度经营数据清洗与看板搭建」第一节点已验收，款项进入结算。', demoTasks.dashboard.id),
  notice('智能体', 'aiagent_listing', '智能体上架审核通过', '「术语校对助手」可以在智能市场被选用。'),
  notice('系统', 'system', '服务维护预告', '本周日 02:00 至 04:00 将进行例行维护，期间支付结果可能延迟显示。'),
  notice('协作', 'im_group', '你被设为群管理员', '周以宁将你设为「养老服务小程序原型」的管理员。'),
  notice('任务', 'task_progress', '发布者回答了你的问题', '王岚：「品牌手册更新与图标补充」沿用原有网格。', demoTasks.brandBook.id),
  notice('账户', 'identity', '实名认证已通过', '你现在可以承接任务并申请提现。'),
  notice('社区', 'community_post', '你的帖子获得推荐', '「把周报交给智能体之后」进入了本周精选。'),
  notice('任务', 'task_progress', '任务已发布', '「短视频脚本与分镜（护眼台灯）」通过审核，已进入任务市场。'),
  notice('钱包', 'settlement', '结算到账', '「客服知识库问答整理」的 ¥3,200.00 已计入可用余额。'),
  notice('健康', 'health', '本周的健康评估还没有填写', '大约需要两分钟。'),
  notice('任务', 'task_progress', '节点即将到期', '「季度经营数据清洗与看板搭建」第三节点还有 24 小时到期。', demoTasks.dashboard.id),
  notice('能力', 'user_capability', '能力卡被收藏', '本周有 6 人收藏了你的能力卡。'),
  notice('任务', 'task_progress', '整单已最终确认', '「经营数据看板」可以进入双方评价与归档。', demoTasks.dashboard.id),
  notice('智能体', 'aiagent_listing', '智能体完成了一次服务', '「术语校对助手」为陈屿校对了 412 条术语。'),
  notice('钱包', 'withdraw', '提现申请已受理', '预计一个工作日内到账。'),
  notice('社区', 'community_report', '你的举报已处理', '相关内容已被移除，感谢你的反馈。'),
  notice('任务', 'task_progress', '收到新的评价', '赵可给了你 5 星：沟通清楚，交付准时。'),
  notice('协作', 'task_invitation', '你被邀请参与内部项目', '周以宁邀请你参与「社区养老服务小程序原型设计」。'),
  notice('系统', 'system', '欢迎使用 Telvaro管家', '从任务市场开始，或先完善你的能力卡。'),
];

function notice(noticeType: string, refBizType: string, noticeTitle: string, noticeBody: string, refBizId?: bigint): NoticeText {
  return { noticeTitle, noticeBody, noticeType, refBizType, refBizId };
}
