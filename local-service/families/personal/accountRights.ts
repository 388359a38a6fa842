import { createHash } from 'node:crypto';
import { day, hour, timeText } from '#local-service/core/clock.ts';
import { type Call, type Core, type Endpoints, once } from '#local-service/core/family.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { perUser, type User } from '#local-service/core/users.ts';
import { account } from '#local-service/families/account/account.ts';
import { identity } from '#local-service/families/identity.ts';
import { im } from '#local-service/families/im/im.ts';

interface RightsRequest {
  readonly id: bigint;
  readonly type: 'access' | 'copy' | 'correct' | 'delete' | 'account_close';
  readonly at: number;
  status: 'submitted' | 'prepared' | 'delivered' | 'cancelled' | 'planned';
  expiresAt?: number;
}

/** Something that the platform has done about a user. */
interface Action {
  readonly id: bigint;
  readonly type: string;
  readonly at: number;
  readonly appealUntil: number;
  readonly appeals: Appeal[];
}

interface Appeal {
  readonly id: bigint;
  readonly reason: string;
  readonly at: number;
  status: 'submitted' | 'reviewing' | 'upheld' | 'overturned';
  comment?: string;
}

const exportTime = 15 * 60_000;
const coolingTime = 7 * day;
const appealTime = 7 * day;
/** By when the platform looks at an appeal. */
const reviewTime = 72 * hour;

/** What users can ask of their data, and say against what was done to them. */
export function accountRights({ clock, newId, family }: Core) {
  const { notify } = family(account);
  const requestsOf = perUser((): RightsRequest[] => []);
  const actionsOf = perUser((): Action[] => []);

  function request(user: User, type: RightsRequest['type']): RightsRequest {
    const isExport = type === 'access' || type === 'copy';
    const made: RightsRequest = { id: newId(), type, at: clock.now(), status: isExport ? 'prepared' : 'submitted' };
    if (isExport) {
      made.expiresAt = clock.now() + exportTime;
      notify(user.id, {
        refBizType: 'im_data_export',
        refBizId: made.id,
        noticeTitle: '你的数据已备妥',
        noticeBody: '清单 15 分钟内有效。',
      });
    }
    requestsOf(user.id).unshift(made);
    return made;
  }
  const requestRow = ({ id, type, at, status, expiresAt }: RightsRequest) => ({
    ...{ id, requestType: type, currentStatus: status, submittedAt: timeText(at) },
    exportExpiresAt: expiresAt && timeText(expiresAt),
    ...(type === 'account_close' && {
      inCoolingPeriod: status === 'submitted' && clock.now() < at + coolingTime,
      eligibleAt: timeText(at + coolingTime),
    }),
  });
  const requestIn = ({ user, path }: Call) => foundIn(requestsOf(user.id), ({ id }) => id === path.id('id'), '申请不存在');

  /** What the platform holds of this user alone. */
  function dataOf(user: User) {
    const { conversations, people } = family(im).chat;
    const views = conversations.viewsOf(user.id);
    return {
      account: [{ userId: user.id, mobile: user.mobile }],
      profile: [user.profile],
      identityAgeVerification: [family(identity).statusOf(user)],
      friendRelationships: [...people.friendsOf(user.id).keys()].map((friendUserId) => ({ friendUserId })),
      conversationMemberships: views.map(({ conversation, member }) => ({ conversationId: conversation.id, role: member.role })),
      authoredMessageEvents: views.flatMap(({ conversation }) =>
        conversation.messages
          .filter(({ senderId }) => senderId === user.id)
          .map(({ id, createdAt }) => ({ messageId: id, conversationId: conversation.id, createTime: timeText(createdAt) })),
      ),
      dataRightsRequests: requestsOf(user.id).map(requestRow),
    };
  }
  function deliver(user: User, asked: RightsRequest, renewedFrom?: bigint) {
    const data = dataOf(user);
    asked.status = 'delivered';
    const receiptHash = createHash('sha256').update(`${asked.id} ${clock.now()}`).digest('hex');
    return {
      requestId: asked.id,
      receiptHash,
      filename: `telvaro-data-${asked.id}.json`,
      payload: { data },
      renewedFromRequestId: renewedFrom,
    };
  }

  const actionRow = ({ id, type, at, appealUntil, appeals }: Action) => {
    const latest = appeals.at(-1);
    const isOpen = latest?.status === 'submitted' || latest?.status === 'reviewing';
    return {
      ...{ actionId: id, actionType: type, effectiveAt: timeText(at), appealDeadline: timeText(appealUntil) },
      ...{ appealable: !latest && clock.now() < appealUntil, appealOpen: isOpen, latestAppealStatus: latest?.status },
    };
  };

  const rights = 'im/data-rights';
  const endpoints: Endpoints = {
    [`GET ${rights}/requests`]: ({ user }) => requestsOf(user.id).map(requestRow),
    [`POST ${rights}/access-requests`]: ({ user }) => requestRow(request(user, 'access')),
    [`POST ${rights}/copy-requests`]: ({ user }) => requestRow(request(user, 'copy')),
    [`GET ${rights}/account-closure-requests`]: ({ user }) =>
      requestsOf(user.id)
        .filter(({ type }) => type === 'account_close')
        .map(requestRow),
    [`POST ${rights}/account-closure-requests/:id/cancel`]: (call) => {
      const asked = requestIn(call);
      if (asked.status !== 'submitted') refuse(409, '该申请已不能撤回');
      asked.status = 'cancelled';
    },
    [`POST ${rights}/delete-requests/:id/cancel`]: (call) => {
      const asked = requestIn(call);
      if (asked.status !== 'submitted' && asked.status !== 'planned') refuse(409, '该申请已不能撤回');
      asked.status = 'cancelled';
    },
    [`POST ${rights}/export-requests/:id/deliver`]: (call) => {
      const asked = requestIn(call);
      if ((asked.expiresAt ?? 0) <= clock.now()) refuse(410, '清单已过期，请重新生成');
      return deliver(call.user, asked);
    },
    [`POST ${rights}/export-requests/:id/renew`]: (call) => {
      const { id, type } = requestIn(call);
      return deliver(call.user, request(call.user, type), id);
    },

    'GET im/appeals/actions': ({ user }) => actionsOf(user.id).map(actionRow),
    'GET im/appeals/mine': ({ user }) =>
      actionsOf(user.id).flatMap((action) =>
        action.appeals.map(({ id, reason, at, status, comment }) => ({
          ...{ id, actionId: action.id, actionType: action.type, appealReason: reason, appealStatus: status },
          ...{ createTime: timeText(at), dueAt: timeText(at + reviewTime), reviewComment: comment },
        })),
      ),
    'POST im/appeals': once('requestKey', ({ user, body }) => {
      const action = foundIn(actionsOf(user.id), ({ id }) => id === body.id('actionId'), '处置记录不存在');
      const reason = body.text('appealReason').trim();
      if (reason.length < 5 || reason.length > 2_000) refuse(400, '申诉理由为 5 至 2000 字');
      if (!actionRow(action).appealable) refuse(409, '该处置当前不能申诉');
      const appeal: Appeal = { id: newId(), reason, at: clock.now(), status: 'submitted' };
      action.appeals.push(appeal);
      return { id: appeal.id };
    }),
  };

  return {
    endpoints,
    control: {
      /** The platform does something about a user. */
      act(userId: bigint, type: string): bigint {
        const now = clock.now();
        const action: Action = { id: newId(), type, at: now, appealUntil: now + appealTime, appeals: [] };
        actionsOf(userId).unshift(action);
        notify(userId, {
          ...{ refBizType: 'im_moderation_action', refBizId: action.id },
          ...{ noticeTitle: '你的账号受到处置', noticeBody: '如有异议，可以在「处罚申诉」里提交申诉。' },
        });
        return action.id;
      },
      decideAppeal(userId: bigint, status: 'upheld' | 'overturned', comment: string) {
        const appeal = actionsOf(userId)
          .find(({ appeals }) => appeals.length > 0)
          ?.appeals.at(-1);
        if (!appeal) return;
        Object.assign(appeal, { status, comment });
        notify(userId, { refBizType: 'im_moderation_appeal', refBizId: appeal.id, noticeTitle: '申诉已复核', noticeBody: comment });
      },
      /** The newest list of a user is no longer valid. */
      expireExport(userId: bigint) {
        const [newest] = requestsOf(userId);
        if (newest) newest.expiresAt = clock.now();
      },
      /** The user has asked for this elsewhere, as in the mobile app. */
      ask: (user: User, type: RightsRequest['type']) => request(user, type).id,
    },
  };
}
