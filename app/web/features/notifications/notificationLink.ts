import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';

/** Where a notice leads. The first rule that applies decides, also when it leads nowhere. */
export function notificationLink(row: Row) {
  const subject = subjectOf(row);
  const [, path, label] = rules.find(([applies]) => applies(subject)) ?? [];
  if (!path || !label) return undefined;
  return { to: path.replace(/:(ref|orderId|taskId)/, (_, name: 'ref' | 'orderId' | 'taskId') => subject[name]), label };
}

/** What a notice is about. Ids are empty where the service gives none that holds. */
const subjectOf = (row: Row) => ({
  type: pickText(row, 'refBizType', 'bizType'),
  title: pickText(row, 'noticeTitle', 'title'),
  ref: idOrEmpty(row.refBizId),
  orderId: idOrEmpty(row.serviceOrderId),
  taskId: idOrEmpty(row.taskId),
});

type Condition = (subject: ReturnType<typeof subjectOf>) => boolean;

const is =
  (...types: string[]): Condition =>
  ({ type }) =>
    types.includes(type);
const begins =
  (beginning: string): Condition =>
  ({ type }) =>
    type.startsWith(beginning);
const withRef =
  (condition: Condition): Condition =>
  (subject) =>
    subject.ref !== '' && condition(subject);

const emergencyTitles = ['SOS 紧急报警', '心跳暂停紧急告警', '紧急联系人已确认你的安全'];

const rules: readonly (readonly [applies: Condition, path?: string, label?: string])[] = [
  [({ title }) => title.includes('你被邀请参与内部项目'), '/task-invitations', '去处理邀请'],
  [withRef(is('cloud_fde_case')), '/cloud-fde/cases/:ref', '查看服务进度'],
  [is('cloud_fde_case')],
  [is('node_match_push'), '/me/pushes', '去处理推送'],
  [({ orderId }) => orderId !== '', '/agents/orders/:orderId', '查看订单'],
  [({ taskId }) => taskId !== '', '/tasks/:taskId', '查看任务'],
  [withRef(begins('capability_appointment')), '/appointments/:ref', '查看预约'],
  [is('task_publish_review_correction')],
  [withRef(begins('task')), '/tasks/:ref', '查看任务'],
  [withRef(begins('dispute')), '/disputes/:ref', '查看争议'],
  [is('withdraw'), '/profile/wallet', '查看钱包'],
  [is('region_agent_application'), '/me/agency', '查看代理申请'],
  [is('user_capability', 'capability', 'capability_service_package', 'service_package'), '/capabilities?view=mine', '去我的能力卡'],
  [is('aiagent_listing_reviewed', 'aiagent_listing'), '/agents?view=mine&source=local', '去我的智能体'],
  [is('community_post', 'community_post_review_correction'), '/community?view=mine', '去我的帖子'],
  [is('community_comment'), '/community?view=comments', '去我的评论'],
  [is('community_report'), '/community?view=reports', '去我的举报'],
  [withRef(({ type, title }) => type === 'risk_event' && emergencyTitles.includes(title)), '/health/alerts/:ref', '查看告警'],
  [is('risk_event'), '/health', '去健康中心'],
  [withRef(is('emergency_contact_alert')), '/health/alerts/:ref', '查看告警'],
  [is('im_data_export'), '/me/data-rights', '查看或下载'],
  [withRef(is('im_moderation_action')), '/me/appeals?actionId=:ref', '去申诉'],
  [is('im_moderation_action'), '/me/appeals', '去申诉'],
  [is('im_moderation_appeal', 'im_appeal_escalation'), '/me/appeals', '查看申诉'],
  [begins('im_'), '/messages', '去工作台'],
];
