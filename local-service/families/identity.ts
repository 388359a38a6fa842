import { timeText } from '#local-service/core/clock.ts';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import { refuse } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';

/** Who has proved to be a real person, and whose WeChat the account is bound to. Whoever was here before the start has done both. */
export function identity({ users, clock }: Core) {
  const verifiedAt = new Map([...users.keys()].map((userId) => [userId, clock.now()]));
  const bound = new Set(users.keys());

  const statusOf = ({ id }: User) => {
    const since = verifiedAt.get(id);
    return {
      identityStatus: since ? 'verified' : 'unverified',
      verified: since !== undefined,
      verifiedAt: since ? timeText(since) : null,
      ageBand: since ? 'adult' : 'unknown',
      adult: since !== undefined,
      providerConfigured: true,
      enforcementEnabled: true,
    };
  };

  const endpoints: Endpoints = {
    'GET identity/status': ({ user }) => statusOf(user),
    'POST identity/verify': ({ user, body }) => {
      if (verifiedAt.has(user.id)) refuse(409, '账号已完成认证');
      if (!/^[\u4e00-\u9fa5·]{2,16}$/.test(body.text('realName')) || !/^\d{17}[\dX]$/.test(body.text('idCard'))) refuse(400, '核验未通过');
      verifiedAt.set(user.id, clock.now());
      return statusOf(user);
    },
  };

  return {
    endpoints,
    statusOf,
    /** The client offers to verify when it reads these words in a refusal. */
    requireVerified({ id }: User) {
      if (!verifiedAt.has(id)) refuse(403, '当前操作需要实名认证');
    },
    isBound: (userId: bigint) => bound.has(userId),
    control: {
      /** The user has signed in to the mini program in WeChat. */
      bindWechat: (userId: bigint) => void bound.add(userId),
    },
  };
}
