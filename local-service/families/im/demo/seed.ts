import { day } from '#local-service/core/clock.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import type { Chat } from '#local-service/families/im/chat.ts';
import { receive } from '#local-service/families/im/records.ts';
import { type Talk, talks } from './talks.ts';

const { linMu, chenYu, zhouYining, zhaoKe, wangLan } = demoUsers;
const { heJing, guQing, xuNuo, sunZhiyuan, liKai } = demoPeople;

const friends = [
  [linMu, [chenYu, zhouYining, zhaoKe, wangLan, xuNuo, guQing]],
  [chenYu, [zhouYining, zhaoKe, xuNuo]],
  [zhouYining, [heJing, guQing]],
  [zhaoKe, [guQing]],
] as const;

const requests = [
  ['friend', heJing, linMu, '我是社区养老站的何静，想把老人端的流程单独和你对一下。'],
  ['friend', wangLan, chenYu, '看到你整理的英文文案，想请你看一版品牌语。'],
  ['friend', zhaoKe, zhouYining, '想请教云 FDE 的接待流程。'],
  ['message', sunZhiyuan, linMu, '你好，你发布的翻译任务还缺日语吗？我有家居类目的译稿可以看。'],
  ['message', liKai, chenYu, '店铺代运营了解一下，首月半价。'],
] as const;

const notices = {
  system_notice: [
    ['服务维护预告', '本周日 02:00 至 04:00 例行维护，期间支付结果可能延迟显示。'],
    ['接单时间提醒', '一天接单满 10 小时后，平台会先请你确认再继续。'],
    ['实名认证', '你的实名认证已通过审核。'],
  ],
  health_notice: [
    ['久坐提醒', '你今天已经连续工作 3 小时，起来走一走。'],
    ['每周评估', '本周的健康评估还没有填写，大约需要两分钟。'],
  ],
} as const;

const minute = 60_000;

/** Gives the demo accounts friends, and something to talk about. */
export function seedDemo(chat: Chat) {
  const { users, clock, people, conversations } = chat;
  const now = clock.now();

  for (const [user, others] of friends) {
    for (const [index, other] of others.entries()) people.befriend(user.id, other.id, now - (40 + index * 9) * day);
  }
  people.blocksOf(linMu.id).set(liKai.id, now - 12 * day);
  for (const [index, [kind, from, to, text]] of requests.entries()) {
    people.request(kind, from.id, to.id, text, now - (index + 1) * 50 * minute);
  }

  for (const talk of talks) hold(talk, chat, now);
  for (const userId of users.keys()) conversations.openNotices(userId, notices, now - day);
}

function hold({ members, ended, lines, unread = [], next = [], pinnedBy, mutedBy, ...setup }: Talk, chat: Chat, now: number) {
  const { conversations, files, newId, inDemo } = chat;
  const conversation = conversations.open(
    setup,
    members.map(([{ id }, role = 'member']) => [id, role]),
  );

  for (const [index, [speaker, content, more = {}]] of lines.entries()) {
    const { answers, reactions = [], announced, file, collaboration, contentType, businessCard } = more;
    const linesLeft = lines.length - 1 - index;
    const at = now - (ended + linesLeft * 7 + ((linesLeft * linesLeft) % 6)) * minute;
    const message = conversations.add(
      conversation,
      speaker.id,
      {
        content,
        contentType: file ? (file.mimeType.startsWith('image/') ? 'image' : 'file') : contentType,
        businessCard,
        attachment: file && files.store(speaker.id, file),
        replyTo: answers === undefined ? undefined : conversation.messages[answers],
        collaboration: collaboration && { ...collaboration, id: newId(), dueAt: now + 2 * day },
      },
      at,
    );
    for (const [user, code] of reactions) message.reactions.set(user.id, code);
    if (announced) {
      const readBy = new Set(members.slice(2).map(([{ id }]) => id));
      conversation.pins.push({ id: newId(), message, announcement: true, pinnedBy: speaker.id, createdAt: at, readBy });
    }
  }

  for (const member of conversation.members.values()) {
    receive({ conversation, member }, 'read');
    member.readSeq -= BigInt(unread.find(([{ id }]) => id === member.userId)?.[1] ?? 0);
    member.muted = member.userId === mutedBy?.id;
    if (member.userId === pinnedBy?.id) member.pinnedAt = now - 3 * day;
  }
  for (const [seconds, speaker, content] of next) {
    inDemo(seconds * 1000, () => void conversations.post(conversation, speaker.id, { content }));
  }
}
