import { apiBaseUrl, appClientType } from '#web/buildSettings.ts';
import { imDeviceId, newRequestId, readAccessToken } from '#web/shared/session/sessionStore.ts';

/** For transfers that need progress or bytes and so go past `httpClient`. */

export const serviceAddress = (path: string) => (/^https?:\/\//.test(apiBaseUrl) ? apiBaseUrl : location.origin) + path;

export function directHeaders(): Record<string, string> {
  const token = readAccessToken();
  return {
    ...(token && { Authorization: `Bearer ${token}` }),
    'X-Client-Type': String(appClientType),
    'X-Client-Source': 'dodozu-web',
    'X-Device-Id': imDeviceId(),
    'X-Request-Id': newRequestId(),
  };
}
