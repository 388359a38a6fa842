import { stateInWords } from '#web/shared/format/statusLabels.ts';
import type { ConversationKind } from './conversations.ts';

/** What the words of the IM service are called on the screen. */

const kindLabels: Readonly<Record<ConversationKind, string>> = {
  health: '健康',
  group: '群组',
  task: '任务协作',
  service: '能力服务',
  system: '系统',
  direct: '联系人',
};

export const conversationKindLabel = (kind: ConversationKind): string => kindLabels[kind];

/** The first row whose pattern occurs in the type. */
const businessTypeLabels: readonly [pattern: RegExp, label: string][] = [
  [/appointment|^order$/i, '能力预约'],
  [/dispute/i, '争议'],
  [/task|project|^node$|^payment$/i, '任务'],
  [/capability|service/i, '能力'],
];

export const businessTypeLabel = (type: string): string => businessTypeLabels.find(([pattern]) => pattern.test(type))?.[1] ?? '业务对象';

export const reactionLabels: ReadonlyMap<string, string> = new Map([
  ['like', '赞'],
  ['heart', '爱心'],
  ['laugh', '好笑'],
  ['thanks', '感谢'],
]);

export const reportReasons = [
  { code: 'spam', label: '垃圾营销' },
  { code: 'harassment', label: '骚扰辱骂' },
  { code: 'fraud', label: '欺诈风险' },
  { code: 'illegal', label: '违法违规' },
  { code: 'privacy', label: '侵犯隐私' },
  { code: 'other', label: '其他' },
] as const;

export const reportReasonLabel = (code: string): string =>
  reportReasons.find((reason) => reason.code === code)?.label ?? stateInWords(code, '其他原因');

const reportTargetLabels = new Map([
  ['user', '举报用户'],
  ['message', '举报消息'],
  ['conversation', '举报会话'],
  ['group', '举报群聊'],
]);

export const reportTargetLabel = (targetType: string): string => reportTargetLabels.get(targetType) ?? '举报';

const reportStatusLabels = new Map([
  ['submitted', '已提交'],
  ['reviewing', '处理中'],
  ['processing', '处理中'],
  ['resolved', '已处理'],
  ['closed', '已处理'],
  ['rejected', '已驳回'],
]);

export const reportStatusLabel = (status: string): string => reportStatusLabels.get(status.toLowerCase()) ?? stateInWords(status, '未知');

const roleLabels = new Map([
  ['owner', '群主'],
  ['admin', '管理员'],
  ['manager', '管理员'],
  ['node_owner', '节点负责人'],
]);

export const memberRoleLabel = (role: string): string => roleLabels.get(role.toLowerCase()) ?? '成员';

const deliveryStatusLabels = new Map([
  ['pending', '发送中'],
  ['sending', '发送中'],
  ['sent', '已发送'],
  ['delivered', '已送达'],
  ['read', '已读'],
  ['failed', '发送失败'],
  ['recalled', '已撤回'],
]);

export const deliveryStatusLabel = (status: string): string => deliveryStatusLabels.get(status.toLowerCase()) ?? stateInWords(status);

/** In the order in which they are offered. */
export const notifyLevels = ['all', 'mention', 'none'] as const;
export const previewPolicies = ['full', 'sender_only', 'hidden'] as const;

const notifyLevelLabels = new Map([
  ['all', '全部'],
  ['mention', '仅 @我'],
  ['none', '不推送'],
]);

export const notifyLevelLabel = (level: string): string => notifyLevelLabels.get(level) ?? level;

const previewPolicyLabels = new Map([
  ['full', '正文'],
  ['content', '正文'],
  ['sender_only', '仅发送者'],
  ['hidden', '完全隐藏'],
]);

export const previewPolicyLabel = (policy: string): string => previewPolicyLabels.get(policy) ?? policy;
