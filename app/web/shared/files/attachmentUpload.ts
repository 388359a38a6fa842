import { appClientType } from '#web/buildSettings.ts';
import { asRecord, pickText, readImCount, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { sendDirect, serviceAddress } from '#web/shared/api/directRequest.ts';
import { envelopeCode, envelopeMessage } from '#web/shared/api/envelope.ts';
import { parseJsonKeepingLongIds } from '#web/shared/api/longIds.ts';
import { abortOnSignOut } from '#web/shared/session/accountWatch.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';
import { shownFileName } from './attachments.ts';

/** What the service says of a file it took. The file reaches a conversation only with a message. */
export type UploadReceipt = Readonly<ReturnType<typeof readReceipt>>;

export interface UploadOptions {
  /** Where the service keeps it. */
  readonly directory: string;
  /** What is refused before anything is sent, and with which words. */
  readonly limits: { readonly maxBytes: number; readonly tooLarge: string; readonly empty: string };
  readonly mediaDurationMs?: number;
  readonly onProgress?: (progress: { readonly loaded: number; readonly total: number }) => void;
  readonly signal?: AbortSignal;
}

/** The part of a message that names its file. */
export const attachmentMessageFields = (receipt: UploadReceipt) => ({
  attachmentId: receipt.attachmentId,
  attachmentStorageKey: receipt.storageKey,
  attachmentSha256: receipt.sha256,
  attachmentUrl: receipt.downloadUrl,
});
export type AttachmentFields = Readonly<ReturnType<typeof attachmentMessageFields>>;

/** Uploads a file for a message, which names it by this receipt. */
export const uploadAttachment = async (file: File, options: UploadOptions): Promise<UploadReceipt> =>
  readReceipt(await uploadFile(file, options), file);

/** Gives what the service says of the file. Each feature wraps it with its own limits and texts. */
export async function uploadFile(file: File, options: UploadOptions) {
  const { maxBytes, tooLarge, empty } = options.limits;
  if (file.size > maxBytes) throw new Error(tooLarge);
  if (file.size === 0) throw new Error(empty);
  const isCurrent = captureSession();
  const form = uploadForm(file, options);
  const hasExpired = ({ status, text }: WireText) => status === 401 || envelopeCode(parseJsonKeepingLongIds(text)) === 401;
  const { status, text } = await abortOnSignOut(options.signal, (signal) =>
    sendDirect((headers) => postForm(form, headers, { ...options, signal }), hasExpired),
  ).finally(() => {
    // What one account uploaded is not for the next one to send.
    if (!isCurrent()) throw new Error(uploadErrorText(401));
  });

  const body = asRecord(parseJsonKeepingLongIds(text));
  if (!body) throw new Error(uploadErrorText(status));
  if (status < 200 || status > 299) throw new Error(envelopeMessage(body) ?? uploadErrorText(status));
  if (![0, 200].includes(envelopeCode(body) ?? -1)) throw new Error(envelopeMessage(body) ?? '上传失败');
  return recordOrEmpty(body.data);
}

function uploadForm(file: File, { directory, mediaDurationMs = 0 }: UploadOptions): FormData {
  const form = new FormData();
  form.append('file', file, file.name);
  form.append('directory', directory);
  if (mediaDurationMs > 0) form.append('mediaDurationMs', String(Math.round(mediaDurationMs)));
  return form;
}

interface WireText {
  readonly status: number;
  readonly text: string;
}

/** By `XMLHttpRequest`, because `fetch` does not tell how far an upload is. */
function postForm(form: FormData, headers: Readonly<Record<string, string>>, { onProgress, signal }: UploadOptions): Promise<WireText> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('POST', serviceAddress(`/app-api/vizid/app/file/upload?clientType=${appClientType}`));
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => lengthComputable && onProgress?.({ loaded, total });
    request.onload = () => resolve({ status: request.status, text: request.responseText });
    request.onerror = () => reject(new Error('网络中断，上传失败'));
    request.onabort = () => reject(new Error('上传已取消'));
    signal?.addEventListener('abort', () => request.abort());
    request.send(form);
    if (signal?.aborted) request.abort();
  });
}

function readReceipt(data: unknown, file: File) {
  const row = recordOrEmpty(data);
  const receipt = {
    attachmentId: pickText(row, 'attachmentId'),
    storageKey: pickText(row, 'storageKey', 'fileName'),
    sha256: pickText(row, 'sha256'),
    downloadUrl: pickText(row, 'downloadUrl', 'url'),
  };
  if (Object.values(receipt).includes('')) throw new Error('上传回执缺少必要字段，请重试');
  return {
    ...receipt,
    originalFilename: shownFileName(pickText(row, 'originalFilename') || file.name),
    mimeType: pickText(row, 'mimeType') || file.type,
    byteSize: readImCount(row, 'byteSize') || file.size,
    scanStatus: pickText(row, 'scanStatus'),
  };
}

const uploadErrors = new Map([
  [413, '图片或文件超过服务器上传限制，请压缩后重试'],
  [401, '登录状态已变化，请重新登录后上传'],
  [403, '服务器拒绝上传，请刷新后重试'],
  [429, '上传过于频繁，请稍后重试'],
]);

export const uploadErrorText = (status: number): string =>
  uploadErrors.get(status) ?? (status >= 400 ? `上传失败（HTTP ${status}），请稍后重试` : '上传服务返回异常，请稍后重试');
