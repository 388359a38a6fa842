/*
 * Checks a raw identity answer, decides from the result whether a verification may start, and
 * words the failures of reading and verifying. `IdentityStatus` is derived from what
 * `toIdentityStatus` returns, so a field changed there changes the type for the controller too.
 */
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { RequestError } from '#web/shared/api/requestError.ts';

export const identityStatusTexts = {
  unverified: '未认证',
  pending: '核验中',
  verified: '已认证',
  rejected: '核验未通过',
} as const;

const identityStates = Object.keys(identityStatusTexts) as (keyof typeof identityStatusTexts)[];
const ageBands = ['unknown', 'under_14', '14_17', 'adult'] as const;

export type IdentityStatus = ReturnType<typeof toIdentityStatus>;

/** Half a status says nothing: what is incomplete, or contradicts itself, fails as a whole. */
export function toIdentityStatus(answer: unknown) {
  const row = recordOrEmpty(answer);
  // A missing field becomes the text "undefined", which matches no known state, and so ends in the
  // error below.
  const identityStatus = identityStates.find((state) => state === String(row.identityStatus));
  const ageBand = ageBands.find((band) => band === String(row.ageBand));
  const { verified, adult, providerConfigured, enforcementEnabled } = row;
  // The flag must agree with the state: `verified: true` beside "pending" throws, as does
  // `verified: false` beside "verified".
  if (
    !identityStatus ||
    !ageBand ||
    typeof verified !== 'boolean' ||
    typeof adult !== 'boolean' ||
    typeof providerConfigured !== 'boolean' ||
    typeof enforcementEnabled !== 'boolean' ||
    verified !== (identityStatus === 'verified')
  )
    throw new Error('实名状态未完整返回，请重新读取。');
  return {
    identityStatus,
    statusText: identityStatusTexts[identityStatus],
    ageBand,
    verified,
    adult,
    /** Whether the service can check anybody at the moment. */
    providerConfigured,
    enforcementEnabled,
  };
}

export const canStartIdentityVerify = (status?: IdentityStatus): boolean =>
  status !== undefined && !status.verified && status.identityStatus !== 'pending' && status.providerConfigured;

const verifyRefusals: Readonly<Record<number, string>> = {
  400: '实名核验未通过，请核对姓名和证件信息后重试。',
  409: '实名状态已变化，请以最新读取结果为准。',
  429: '提交过于频繁，请稍后再试。',
  503: '实名认证通道暂不可用，请稍后再试。',
};

export function identityErrorText(failure: unknown, operation: 'read' | 'verify'): string {
  // A failure that is no `RequestError` gets code 0, which has no entry in `verifyRefusals`. A
  // verification then ends in the last text, which asks for a new read before anything is sent
  // again.
  const { code = 0, message } = failure instanceof RequestError ? failure : { message: '' };
  if (code === 401) return '登录状态已失效，请重新登录后读取。';
  if (operation === 'read') return '实名状态读取失败，请检查网络后重新读取。';
  if (code === 429 && /今日|当天/.test(message)) return '今天的核验次数已达到限制，请稍后再试。';
  return verifyRefusals[code] ?? '核验请求未确认，请先重新读取实名状态，不要重复提交。';
}
