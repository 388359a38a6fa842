import { fileAnswer, page } from '#local-service/core/answers.ts';
import { day, hour, timeText } from '#local-service/core/clock.ts';
import { anyone, type Call, type Core, type Endpoints } from '#local-service/core/family.ts';
import { found, foundIn } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';
import { type NoticeText, seededNotices, tagOf, welcome } from './notices.ts';
import { portrait } from './portrait.ts';

const defaultSettings = {
  paletteId: '11',
  theme: 'system',
  notifyEnabled: 1,
  soundEnabled: 1,
  phoneDiscoverable: true,
  healthScorePublic: 0,
};

const unread = 0;
const read = 1;

/** The user's own profile, settings and notices. */
export function account({ users, clock, newId }: Core) {
  const settingsOf = perUser(() => ({ ...defaultSettings }));
  const openedAt = clock.now();
  let rememberedSince = openedAt;
  const noticesOf = perUser((userId) =>
    (seededNotices.get(userId) ?? [welcome]).map((text, age) => newNotice(text, age * 9, age < 3 ? unread : read)),
  );

  const newNotice = (text: NoticeText, hoursAgo = 0, status = unread) => ({
    ...text,
    noticeType: tagOf(text),
    publisherName: '平台通知',
    id: newId(),
    status,
    createTime: timeText(clock.now() - hoursAgo * hour),
  });
  /** Tells a user something. What they were told before the start stands among the seeds. */
  function notify(userId: bigint, text: NoticeText) {
    const isOld = clock.now() < openedAt - day;
    if (clock.now() >= rememberedSince) noticesOf(userId).unshift(newNotice(text, 0, isOld ? read : unread));
  }
  const noticeOf = ({ user, path }: Call) => foundIn(noticesOf(user.id), ({ id }) => id === path.id('id'), '通知不存在或已删除');

  const endpoints: Endpoints = {
    'GET user/profile': ({ user }) => ({ userId: user.id, mobile: user.mobile, ...user.profile }),
    'PUT user/profile': ({ user, body }) => body.writeTo(user.profile),
    'GET /profile/avatar/:userId': anyone(({ path }) =>
      fileAnswer(portrait(found(users.get(path.id('userId')), '用户不存在')), 'image/svg+xml'),
    ),

    'GET settings/mine': ({ user }) => ({ ...settingsOf(user.id), timezone: user.profile.timezone }),
    'PUT settings/mine': ({ user, body }) => {
      body.writeTo(settingsOf(user.id));
      user.profile.timezone = body.text('timezone', user.profile.timezone);
    },

    'GET notification/page': ({ user, query }) => {
      const newestFirst = noticesOf(user.id).toSorted((one, other) => other.createTime.localeCompare(one.createTime));
      return page(newestFirst, query);
    },
    'GET notification/unread-count': ({ user }) => ({ unreadCount: noticesOf(user.id).filter(({ status }) => status === unread).length }),
    'POST notification/:id/read': (call) => {
      noticeOf(call).status = read;
    },
    'POST notification/read-all': ({ user }) => {
      for (const notice of noticesOf(user.id)) notice.status = read;
    },
    'DELETE notification/:id': (call) => {
      const notices = noticesOf(call.user.id);
      notices.splice(notices.indexOf(noticeOf(call)), 1);
    },
  };

  return {
    endpoints,
    state: { noticesOf },
    settingsOf,
    notify,
    /** What happens in the history from then on is told as if the service had been there. */
    rememberSince(at: number) {
      rememberedSince = at;
    },
    control: { notify },
  };
}
