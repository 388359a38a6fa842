import type { User } from '#local-service/core/users.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { demoTasks } from '#local-service/families/tasks/demo/stories.ts';

/**
 * What a notice is about, by the names in which the client finds the way there, with its tag. An invitation to a project and
 * an alarm also need the title that the client looks for.
 */
const tags = {
  task_progress: '任务',
  node_match_push: '任务',
  task_invitation: '协作',
  im_invitation: '协作',
  im_group: '协作',
  im_friend_request: '协作',
  capability_appointment: '预约',
  service_order: '订单',
  dispute: '争议',
  withdraw: '钱包',
  settlement: '钱包',
  user_capability: '能力',
  service_package: '能力',
  aiagent_listing: '智能体',
  community_post: '社区',
  community_comment: '社区',
  community_report: '社区',
  cloud_fde_case: '云 FDE',
  risk_event: '健康',
  emergency_contact_alert: '健康',
  health: '健康',
  identity: '账户',
  im_data_export: '账户',
  im_moderation_action: '账户',
  im_moderation_appeal: '账户',
  region_agent_application: '账户',
  system: '系统',
};

export interface NoticeText {
  readonly noticeTitle: string;
  readonly noticeBody?: string;
  readonly refBizType: keyof typeof tags;
  readonly refBizId?: bigint;
  /** Leads to a service order, whatever else the notice names. */
  readonly serviceOrderId?: bigint;
}

/** What somebody wrote may end a line with a full stop of its own. */
export const sentence = (text: string) => (/[。！？.!?]$/.test(text) ? text : `${text}。`);

export const tagOf = ({ refBizType }: NoticeText) => tags[refBizType];

const { linMu, chenYu, zhouYining, zhaoKe, wangLan } = demoUsers;
const { copywriting, dashboard, elderCare, brandBook, teamArticles, interviews } = demoTasks;

export const welcome = notice('system', '欢迎使用 Telvaro管家', '从任务市场开始，或先完善你的能力卡。');

const maintenance = notice('system', '服务维护预告', '本周日 02:00 至 04:00 将进行例行维护，期间支付结果可能延迟显示。');

/** What each demo account has been told before the start, the newest first. 林沐 has more than one page. */
const seeds: readonly (readonly [User, readonly NoticeText[]])[] = [
  [
    linMu,
    [
      notice('node_match_push', '有新的节点与你匹配', '「社区养老服务小程序原型设计」的流程节点与你的能力相符，请在 48 小时内处理。'),
      notice('task_progress', '节点交付待验收', '陈屿提交了「英文稿与术语表」的交付 V2。', copywriting.id),
      notice('withdraw', '提现已到账', '你申请的 ¥1,200 已转入微信零钱。'),
      notice('user_capability', '能力卡审核通过', '「小程序流程与原型评审」已在能力市场展示。'),
      notice('community_comment', '有人回复了你的评论', '赵可：看板的周汇总口径可以再细分到门店。'),
      notice('task_progress', '有人领取了你的任务', '陈屿领取了「文字校对」。', interviews.id),
      notice('aiagent_listing', '智能体上架审核通过', '「访谈纪要助手」可以在智能体市场被选用。'),
      maintenance,
      notice('im_group', '你被设为群管理员', '周以宁将你设为「养老服务小程序原型」的管理员。'),
      notice('task_progress', '发布者回答了你的问题', '王岚：图标沿用原有网格。', brandBook.id),
      notice('task_invitation', '你被邀请参与内部项目', '周以宁邀请你参与「社区养老服务小程序原型设计」。'),
      notice('community_post', '你的帖子获得推荐', '「把周报交给智能体之后」进入了本周精选。'),
      notice('task_progress', '节点已验收', '「团队公众号季度推文」的选题表已验收。', teamArticles.id),
      notice('withdraw', '提现初审已通过', '¥1,200：正在等待另一位财务人员复审。'),
      notice('health', '本周的健康评估还没有填写', '大约需要两分钟。'),
      notice('task_progress', '任务审核通过', '「作品集课程访谈录音转写与剪辑」已通过平台审核。', interviews.id),
      notice('user_capability', '能力卡被收藏', '本周有 6 人收藏了你的能力卡。'),
      notice('task_progress', '整单已最终确认', '「季度经营数据清洗与看板搭建」可以进入双方评价与归档。', dashboard.id),
      notice('aiagent_listing', '智能体完成了一次服务', '「访谈纪要助手」为王岚整理了 3 段录音。'),
      notice('community_report', '你的举报已处理', '相关内容已被移除，感谢你的反馈。'),
      notice('task_progress', '收到新的评价', '赵可给了你 5 星：需求写得清楚，验收及时。', dashboard.id),
      notice('task_progress', '节点交付待验收', '赵可提交了「交接说明」的交付 V1。', dashboard.id),
      notice('identity', '实名认证已通过', '你现在可以承接任务并申请提现。'),
      welcome,
    ],
  ],
  [
    chenYu,
    [
      notice('task_invitation', '你被邀请参与内部项目', '周以宁邀请你参与「社区养老服务小程序原型设计」。'),
      notice('task_progress', '节点已验收', '「中文标题与卖点」已验收，款项已结算。', copywriting.id),
      notice('user_capability', '能力卡审核通过', '「独立站商品文案与翻译服务」已在能力市场展示。'),
      maintenance,
      notice('task_progress', '节点已验收', '「录音转写」已验收，款项已结算。', interviews.id),
      welcome,
    ],
  ],
  [zhouYining, [notice('task_progress', '节点已验收', '顾清的「流程梳理」已验收。', elderCare.id), maintenance, welcome]],
  [
    zhaoKe,
    [
      notice('task_progress', '整单已最终确认', '「季度经营数据清洗与看板搭建」可以进入双方评价与归档。', dashboard.id),
      maintenance,
      notice('im_group', '新的成员加入了群聊', '顾清加入了「周四羽毛球」。'),
      welcome,
    ],
  ],
  [wangLan, [notice('task_progress', '任务审核通过', '「品牌手册更新与图标补充」已通过平台审核。', brandBook.id), maintenance, welcome]],
];

export const seededNotices = new Map(seeds.map(([{ id }, notices]) => [id, notices]));

function notice(refBizType: keyof typeof tags, noticeTitle: string, noticeBody: string, refBizId?: bigint): NoticeText {
  return { noticeTitle, noticeBody, refBizType, refBizId };
}
