import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { notificationLink } from './notificationLink.ts';

/** One entry of the notification centre. */
export type Notification = Readonly<ReturnType<typeof toNotification>>;

export const toNotification = (row: Row) => ({
  /** Empty when the service names none: then nothing can be done with the entry. */
  id: pickText(row, 'id'),
  unread: row.status === 0,
  title: pickText(row, 'noticeTitle', 'title') || '系统通知',
  type: pickText(row, 'noticeType'),
  body: pickText(row, 'noticeBody', 'body'),
  time: timeText(pickText(row, 'createTime', 'publishTime'), '时间待回读'),
  sender: pickText(row, 'publisherName', 'publisher') || '系统',
  pushStatus: pickText(row, 'pushStatus'),
  link: notificationLink(row),
  /** What to say in the place of a missing link. */
  hint: hints.get(pickText(row, 'refBizType', 'bizType')) ?? '这条通知仅作提醒，没有可打开的页面。',
});

const hints = new Map([
  ['emergency_contact_alert', '这是紧急联系人提醒，请尽快直接联系对方确认安全。'],
  ['ai_moderation_review', '复核结论已写在通知里，没有对应的详情页。'],
]);

/** What is said at once when a friend calls for help: the body names them. Empty for any other notice. */
export const alarmText = (row: Row): string =>
  pickText(row, 'refBizType', 'bizType') === 'emergency_contact_alert' && row.status === 0
    ? `${pickText(row, 'noticeTitle', 'title')} · ${pickText(row, 'noticeBody', 'body')}`
    : '';
