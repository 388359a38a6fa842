import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { safeDownloadName } from '#web/shared/files/attachments.ts';
import { saveBytes } from '#web/shared/files/saveBytes.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { parseServiceTime } from '#web/shared/format/serviceTime.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';
import { accountRightsApi, type DataExport, type DataRightsRequest } from './accountRightsApi.ts';

/** Whether the list of what was asked for can be opened, and whether it has to be made again for that. */
export function exportReadiness({ requestType, currentStatus, exportExpiresAt }: DataRightsRequest, now = serviceNow()) {
  const ready = isOneOf(requestType, ['access', 'copy']) && isOneOf(currentStatus, ['prepared', 'delivered']);
  return { ready, expired: ready && parseServiceTime(exportExpiresAt) <= now };
}

export const isWithdrawableRequest = ({ requestType, currentStatus }: DataRightsRequest): boolean =>
  isOneOf(requestType, ['delete', 'account_close']) && isOneOf(currentStatus, ['submitted', 'planned', 'approved']);

const isOneOf = (word: string, words: readonly string[]) => words.includes(word.toLowerCase());

/** Opens a list. One that is too old, or no longer tells the truth, is made again first. */
export async function deliverOrRenewExport(request: DataRightsRequest, download: boolean): Promise<DataExport> {
  const { id } = request;
  if (exportReadiness(request).expired) return accountRightsApi.renew(id, download);
  const isSameSession = captureSession();
  try {
    return await accountRightsApi.deliver(id, download);
  } catch (failure) {
    const reason = failureText(failure, '');
    // That the account has changed is said with the same words: what one user has asked for must not be made for the next one.
    if (!isSameSession() || !['过期', '已变化'].some((words) => reason.includes(words))) throw failure;
    return accountRightsApi.renew(id, download);
  }
}

export function saveExport({ filename, requestId, payload }: DataExport): void {
  const bytes = new Blob([JSON.stringify(payload, null, 2)], { type: 'application/json' });
  saveBytes(bytes, safeDownloadName(filename || `vizid-im-personal-data-${requestId}.json`));
}
