import type { BusinessId } from '#web/shared/api/businessId.ts';
import { fetchBytes } from '#web/shared/api/directRequest.ts';
import { captureSession, readAccessToken } from '#web/shared/session/sessionStore.ts';
import { serviceCaseEvidencePath, serviceDeliveryFilePath } from './serviceOrderIds.ts';
import type { EvidenceFile } from './serviceOrderRecords.ts';

interface DownloadTexts {
  readonly signedOut: string;
  readonly forbidden: string;
  readonly unavailable: string;
  /** The answer is something else than a file to save. */
  readonly otherAnswer: string;
  readonly accountChanged: string;
}

/** A file that only the sides of an order may read. */
async function download(path: string, texts: DownloadTexts, signal: AbortSignal): Promise<Blob> {
  if (!readAccessToken()) throw new Error(texts.signedOut);
  const isCurrent = captureSession();
  const refusalOf = ({ ok, status, headers }: Response) => {
    if (!ok) return new Error(status === 403 ? texts.forbidden : texts.unavailable);
    const isFile =
      /^application\/octet-stream\s*(;|$)/i.test(headers.get('content-type') ?? '') &&
      /^attachment\s*(;|$)/i.test(headers.get('content-disposition') ?? '');
    return isFile ? undefined : new Error(texts.otherAnswer);
  };
  try {
    return await fetchBytes(path, refusalOf, signal, 'error');
  } catch (failure) {
    throw isCurrent() ? failure : new Error(texts.accountChanged);
  }
}

const deliveryTexts = {
  signedOut: '请重新登录后下载',
  forbidden: '没有查看该文件的权限',
  unavailable: '交付文件下载失败',
  otherAnswer: '交付文件不可用',
  accountChanged: '账号已变化，请重新下载',
};

export const downloadOrderDeliveryFile = async (orderId: BusinessId, deliveryVersion: number, index: number, signal: AbortSignal) =>
  download(serviceDeliveryFilePath(orderId, deliveryVersion, index), deliveryTexts, signal);

const evidenceTexts = {
  signedOut: '请重新登录后下载证据',
  forbidden: '无权读取此案件证据',
  unavailable: '证据文件已失效或暂不可用',
  otherAnswer: '证据文件响应无效',
  accountChanged: '登录状态已变化，下载已取消',
};

/** Gives the bytes only when they are those that were frozen. */
export async function downloadCaseEvidenceFile(
  orderId: BusinessId,
  caseId: BusinessId,
  { index, byteSize, sha256 }: EvidenceFile,
  signal: AbortSignal,
): Promise<Blob> {
  const file = await download(serviceCaseEvidencePath(orderId, caseId, index), evidenceTexts, signal);
  if (file.size !== byteSize) throw new Error('证据文件大小校验失败');
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', await file.arrayBuffer()));
  const hash = Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
  if (hash !== sha256) throw new Error('证据文件完整性校验失败');
  return file;
}
