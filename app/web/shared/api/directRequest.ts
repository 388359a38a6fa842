import { apiBaseUrl, appClientType } from '#web/buildSettings.ts';
import { captureSession, imDeviceId, newRequestId, readAccessToken } from '#web/shared/session/sessionStore.ts';
import { staleSessionError } from './requestError.ts';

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

/**
 * A file's bytes, read with the right of whoever is signed in and kept from whoever comes after.
 * `refusalOf` looks at the answer first.
 */
export async function fetchBytes(
  path: string,
  refusalOf: (answer: Response) => Error | undefined | Promise<Error | undefined>,
  signal?: AbortSignal,
  redirect?: RequestRedirect,
): Promise<Blob> {
  const isCurrent = captureSession();
  const answer = await fetch(serviceAddress(path), { headers: directHeaders(), signal, redirect });
  const refusal = await refusalOf(answer);
  if (refusal) throw refusal;
  const bytes = await answer.blob();
  if (!isCurrent()) throw staleSessionError();
  return bytes;
}
