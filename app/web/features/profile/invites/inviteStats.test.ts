/*
 * Pins down how `toInviteStats` words absent, null and zero values.
 */
import { expect, test } from 'vitest';
import { toInviteStats } from './inviteStats.ts';

test('what is missing is told apart from nothing', () => {
  // The three friends differ in `rewardAmount`: 20 gives "¥20", null gives "¥0", and an absent one
  // gives "—". The blank first code gives way to "TV01".
  const friends = [{ inviteeName: '何静', rewardAmount: 20 }, { rewardAmount: null }, {}];
  expect(toInviteStats({ inviteCode: ' ' }, { inviteCode: 'TV01', inviteCount: 0, totalRewards: '20', inviteList: friends })).toMatchObject(
    {
      ...{ code: 'TV01', reward: '—', count: '0', earned: '¥20', boundCode: '' },
      friends: [
        { name: '何静', reward: '¥20', time: '时间待回读', status: '奖励状态待回读' },
        { name: '好友 2', reward: '¥0' },
        { name: '好友 3', reward: '—' },
      ],
    },
  );
});
