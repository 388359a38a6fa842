import { httpClient } from '#web/shared/api/httpClient.ts';
import { toBillingHome } from './billingRecords.ts';

const base = '/app-api/vizid/app/billing';
/** Without an account the service picks one. */
const ofAccount = (accountId?: string) => (accountId ? { accountId } : {});

/** Plans, points and AI work, and the accounts that pay for them. Its readers stand in `billingRecords.ts`. */
export const billingApi = {
  home: (accountId?: string, signal?: AbortSignal) =>
    httpClient.get(`${base}/home`, { params: ofAccount(accountId), signal }).then((answer) => toBillingHome(answer, accountId)),
  get: (path: string, accountId?: string, signal?: AbortSignal) =>
    httpClient.get(`${base}${path}`, { params: ofAccount(accountId), signal }),
  /** A preview changes nothing. All else carries a `requestId` in its body and takes effect once for it. */
  command: (path: string, body: object, signal?: AbortSignal) => httpClient.post(`${base}${path}`, body, { signal }),
};
