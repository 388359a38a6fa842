/*
 * Reads the invite code and the invite statistics together and turns them into texts that are
 * ready to show. Fields that are missing get a dash or a waiting text here, so the page needs no
 * rules of its own for them.
 */
import { userApi } from '#web/shared/account/userApi.ts';
import { pickNumber, pickText, type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText } from '#web/shared/format/text.ts';

export type InviteStats = ReturnType<typeof toInviteStats>;

/** Whom the user has brought, and what that has earned. */
export async function readInviteStats() {
  // If either read fails, the whole read fails, so the page never gets a code without its
  // statistics.
  const [code, stats] = await Promise.all([userApi.getInviteCode(), userApi.getInviteStats()]);
  return toInviteStats(recordOrEmpty(code), recordOrEmpty(stats));
}

export function toInviteStats(code: Row, stats: Row) {
  // Missing and zero end alike here: both become 0 and are shown as "—". `earned` differs, since a
  // null total there is worded as "¥0".
  const reward = pickNumber(stats, 'rewardAmount') ?? 0;
  return {
    code: pickText(code, 'inviteCode') || pickText(stats, 'inviteCode'),
    /** For each friend. */
    reward: reward > 0 ? moneyText(reward) : '—',
    count: pickText(stats, 'inviteCount') || '—',
    earned: amountText(stats.totalRewards),
    /** With which code the user came. */
    boundCode: pickText(stats, 'boundInviteCode'),
    friends: readList(stats.inviteList).map((row, place) => toFriend(recordOrEmpty(row), place)),
  };
}

/**
 * `place` counts from 0, so the third friend without a name or id is called "好友 3" and gets the id
 * "2".
 */
const toFriend = (row: Row, place: number) => ({
  id: pickText(row, 'id') || String(place),
  name: pickText(row, 'inviteeName') || `好友 ${place + 1}`,
  time: timeText(pickText(row, 'createTime'), '时间待回读'),
  reward: amountText(row.rewardAmount),
  status: pickText(row, 'rewardStatus') || '奖励状态待回读',
  note: pickText(row, 'rewardNote'),
});

/** Null is nothing earned; what is missing is not known. */
const amountText = (value: unknown) => moneyText(value === undefined ? undefined : Number(value), '—');
