import type { ContactsView } from '#web/shared/navigation/contactsView.ts';

/** The views of the contacts workspace, with the line under each title. */
export const contactViewLabels: Readonly<Record<ContactsView, { readonly label: string; readonly hint: string }>> = {
  friends: { label: '好友管理', hint: '查找好友，查看申请与协作邀请' },
  search: { label: '添加好友', hint: '通过手机号或昵称查找用户' },
  requests: { label: '新的朋友', hint: '管理好友申请和陌生人消息申请' },
  groups: { label: '群聊', hint: '查看、创建或加入群聊' },
  collaborators: { label: '任务协作者', hint: '联系与你共同参与任务的协作者' },
  appointments: { label: '预约邀请', hint: '查看并处理协作邀请' },
  projects: { label: '项目邀请', hint: '查看并处理协作邀请' },
  reports: { label: '举报记录', hint: '查看全部举报记录及处理进展' },
  blocks: { label: '黑名单', hint: '管理已屏蔽的用户，解除屏蔽或提交举报' },
  matches: { label: '节点匹配邀请', hint: '查看并处理按能力匹配的任务节点邀请' },
};

export interface ContactCategory {
  readonly key: string;
  readonly label: string;
  readonly views: readonly ContactsView[];
}

/** The groups of its navigation, in their order. */
export const contactCategories: readonly ContactCategory[] = [
  { key: 'social', label: '好友与群聊', views: ['friends', 'requests', 'groups'] },
  { key: 'collaboration', label: '协作与邀请', views: ['collaborators', 'appointments', 'projects', 'matches'] },
  { key: 'safety', label: '隐私与安全', views: ['blocks', 'reports'] },
];
