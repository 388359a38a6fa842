import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { fetchBytes } from '#web/shared/api/directRequest.ts';
import { isStaleSession } from '#web/shared/commands/failure.ts';
import { readAccessToken } from '#web/shared/session/sessionStore.ts';

/** One file of a delivered version, for whoever may see it. */
export async function downloadDeliveryFile(nodeId: BusinessId, version: number, fileIndex: number, signal?: AbortSignal): Promise<Blob> {
  const path = deliveryFilePath(nodeId, version, fileIndex);
  if (!readAccessToken()) throw new Error('请重新登录后下载');
  // The sign-in is for the service alone: it must not follow to another place.
  return fetchBytes(path, refusalOf, signal, 'error').catch((failure: unknown) => {
    throw isStaleSession(failure) ? new Error('账号已变化，请重新下载') : failure;
  });
}

export function deliveryFilePath(nodeId: BusinessId, version: number, fileIndex: number): string {
  if (!Number.isSafeInteger(version) || version < 1 || !Number.isSafeInteger(fileIndex) || fileIndex < 0)
    throw new Error('交付文件版本无效');
  return `/app-api/vizid/app/node/${pathPart(nodeId)}/delivery/${version}/files/${fileIndex}`;
}

async function refusalOf(answer: Response): Promise<Error | undefined> {
  if (!answer.ok) return new Error(refusals.get(answer.status) ?? '交付文件下载失败');
  if (/^application\/octet-stream\s*(;|$)/i.test(answer.headers.get('content-type') ?? '')) return undefined;
  // A message in place of the file.
  const message = await answer.json().catch(() => undefined);
  return new Error(pickText(recordOrEmpty(message), 'msg') || '交付文件不可用');
}

const refusals = new Map([
  [403, '没有查看该文件的权限'],
  [404, '交付文件不存在'],
]);
