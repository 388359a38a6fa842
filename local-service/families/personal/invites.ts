import { timeText } from '#local-service/core/clock.ts';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import { yuanText } from '#local-service/core/money.ts';
import { perUser } from '#local-service/core/users.ts';
import { books } from '#local-service/families/money/books.ts';
import { payments } from '#local-service/families/money/payments.ts';
import { stateOf } from '#local-service/families/tasks/records.ts';
import { tasks } from '#local-service/families/tasks/tasks.ts';
import { reputation } from './reputation.ts';

interface Invite {
  readonly inviterId: bigint;
  readonly inviteeId: bigint;
  readonly at: number;
  paidAt?: number;
}

const reward = 2_000n;

/** Who has brought whom. The reward is decided when the first accepted task of the newcomer has ended. */
export function invites({ users, clock, family }: Core) {
  const all: Invite[] = [];
  const codeOf = perUser((userId) => `TV${(userId % 1_679_616n).toString(36).toUpperCase().padStart(4, '0')}`);
  const inviterWith = (code: string) => [...users.keys()].find((userId) => codeOf(userId) === code.trim().toUpperCase());

  /** The first task that was accepted of the newcomer: without a refund it pays the reward. */
  function standingOf(invite: Invite) {
    const first = family(reputation).passedOf(invite.inviteeId).at(-1);
    if (!first) return { status: '待完成首单', note: '好友完成第一个任务验收后发放。' };
    const { id } = first.task;
    if (!['accepted', 'completed_with_dispute'].includes(stateOf(first.task)))
      return { status: '待任务结束', note: '任务结束后核对退款情况。' };
    const orders = family(payments).ordersFor('task', id);
    if (orders.some(({ refunded }) => refunded > 0n)) return { status: '不发放', note: '该任务的托管资金发生过退款。' };
    if (!invite.paidAt) {
      invite.paidAt = clock.now();
      const about = { type: 'invite', id: invite.inviteeId, title: '邀请好友奖励' };
      family(books).move('platform', `available ${invite.inviterId}`, reward, about);
    }
    return { status: '已发放', note: '奖励已进入钱包。' };
  }

  const statsOf = (userId: bigint) => {
    const own = all.filter(({ inviterId }) => inviterId === userId).map((invite) => ({ invite, standing: standingOf(invite) }));
    const earned = own.filter(({ invite }) => invite.paidAt);
    const bound = all.find(({ inviteeId }) => inviteeId === userId);
    return {
      inviteCode: codeOf(userId),
      rewardAmount: yuanText(reward),
      inviteCount: own.length,
      totalRewards: yuanText(reward * BigInt(earned.length)),
      boundInviteCode: bound && codeOf(bound.inviterId),
      inviteList: own.toReversed().map(({ invite, standing }) => ({
        id: invite.inviteeId,
        inviteeName: users.get(invite.inviteeId)?.profile.nickname,
        createTime: timeText(invite.at),
        rewardAmount: yuanText(reward),
        rewardStatus: standing.status,
        rewardNote: standing.note,
      })),
    };
  };

  family(tasks).course.whenEnded(() => {
    for (const invite of all) standingOf(invite);
  });

  const endpoints: Endpoints = {
    'GET invite/my-code': ({ user }) => ({ inviteCode: codeOf(user.id) }),
    'GET invite/my-stats': ({ user }) => statsOf(user.id),
  };
  return {
    endpoints,
    /** Somebody has registered with this code. One that nobody has counts for nothing. */
    bind(inviteeId: bigint, code: string) {
      const inviterId = inviterWith(code);
      if (inviterId && inviterId !== inviteeId) all.push({ inviterId, inviteeId, at: clock.now() });
    },
    codeOf,
  };
}
