/*
 * Passes each answer about identity through `toIdentityStatus`, so an incomplete or contradictory
 * one rejects the promise instead of reaching the controller as a status.
 */
import { userApi } from '#web/shared/account/userApi.ts';
import { toIdentityStatus } from './identityStatus.ts';

export interface IdentityClaim {
  readonly realName: string;
  readonly idCard: string;
}

export const identityApi = {
  getStatus: (signal: AbortSignal) => userApi.getIdentityStatus(signal).then(toIdentityStatus),
  /** Gives the status after the attempt. */
  verify: (claim: IdentityClaim) => userApi.submitIdentityVerify(claim).then(toIdentityStatus),
};
