import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { type UploadOptions, uploadAttachment } from './attachmentUpload.ts';

const address = vi.hoisted(() => ({ current: '' }));
vi.mock('#web/shared/api/directRequest.ts', async (original) => ({
  ...(await original<typeof import('#web/shared/api/directRequest.ts')>()),
  serviceAddress: (path: string) => address.current + path,
}));

interface Upload {
  readonly request: IncomingMessage;
  readonly body: string;
}

/** A file service on this machine that gives the same answer to every upload, and none with the status 0. */
async function serveUploads(answer: string | object, status = 200, accepted = /./): Promise<readonly Upload[]> {
  const uploads: Upload[] = [];
  const server = createServer(async (request, response) => {
    const open = {
      'Access-Control-Allow-Origin': '*',
      'Access-Control-Allow-Headers': request.headers['access-control-request-headers'] ?? '',
    };
    if (request.method === 'OPTIONS') return response.writeHead(204, open).end();
    uploads.push({ request, body: await text(request) });
    if (!accepted.test(request.headers.authorization ?? 'nobody')) return response.writeHead(200, open).end('{"code":401}');
    if (status > 0) response.writeHead(status, open).end(typeof answer === 'string' ? answer : JSON.stringify(answer));
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  address.current = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  onTestFinished(() => void server.close());
  return uploads;
}

const limits = { maxBytes: 1_000, tooLarge: '文件太大', empty: '文件是空的' };
const upload = (file: File, options: Partial<UploadOptions> = {}) => uploadAttachment(file, { directory: 'im-chat', limits, ...options });

const file = new File(['第一章'], '方案.pdf', { type: 'application/pdf' });
const receipt = { attachmentId: 5, fileName: 'im/5.pdf', sha256: 'ab', url: '/files/5' };

test('a file goes up with its name and comes back as a receipt', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  const uploads = await serveUploads(
    '{"code":0,"data":{"attachmentId":9007199254740993,"fileName":"im/5.pdf","sha256":"ab","url":"/files/5"}}',
  );
  const progress: number[] = [];
  const given = await upload(file, {
    mediaDurationMs: 1200.4,
    onProgress: ({ loaded, total }) => progress.push(loaded / total),
  });
  expect(given).toEqual({
    attachmentId: '9007199254740993',
    storageKey: 'im/5.pdf',
    sha256: 'ab',
    downloadUrl: '/files/5',
    originalFilename: '方案.pdf',
    mimeType: 'application/pdf',
    byteSize: 9,
    scanStatus: '',
  });
  expect(progress.at(-1)).toBe(1);
  expect(uploads[0]?.request).toMatchObject({
    url: '/app-api/vizid/app/file/upload?clientType=20',
    headers: { authorization: 'Bearer a1', 'x-client-source': 'dodozu-web' },
  });
  for (const part of [
    'name="file"; filename="方案.pdf"',
    '第一章',
    'name="directory"\r\n\r\nim-chat',
    'name="mediaDurationMs"\r\n\r\n1200',
  ])
    expect(uploads[0]?.body).toContain(part);
});

test.each([
  ['a refusal', { code: 1003, msg: '类型不支持' }, 200, '类型不支持'],
  ['a refusal without words', { code: 1003 }, 200, '上传失败'],
  ['an answer that does not say it went well', { data: receipt }, 200, '上传失败'],
  ['a receipt with something missing', { code: 0, data: { ...receipt, sha256: ' ' } }, 200, '上传回执缺少必要字段，请重试'],
  ['a failure with words', { msg: '存储不可用' }, 500, '存储不可用'],
  ['a failure without', {}, 413, '图片或文件超过服务器上传限制，请压缩后重试'],
  ['an error page', '<html>', 502, '上传失败（HTTP 502），请稍后重试'],
  ['a page that is no answer', '<html>', 200, '上传服务返回异常，请稍后重试'],
])('%s fails with a text', async (_name, answer, status, message) => {
  await serveUploads(answer, status);
  await expect(upload(file)).rejects.toThrow(message);
});

test('an upload whose sign-in has expired is repeated with a new one', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  serve(() => json({ code: 0, data: { accessToken: 'a2', refreshToken: 'r2' } }));
  const uploads = await serveUploads({ code: 0, data: receipt }, 200, /a2/);
  expect(await upload(file)).toMatchObject({ attachmentId: '5' });
  expect(uploads.map(({ request }) => request.headers.authorization)).toEqual(['Bearer a1', 'Bearer a2']);
});

test('what cannot be taken is not sent', async () => {
  const uploads = await serveUploads({ code: 0, data: receipt });
  const sized = (size: number) => Object.defineProperty(new File(['x'], 'x'), 'size', { value: size });
  await expect(upload(new File([], 'leer'))).rejects.toThrow(limits.empty);
  await expect(upload(sized(limits.maxBytes + 1))).rejects.toThrow(limits.tooLarge);
  await expect(upload(file, { signal: AbortSignal.abort() })).rejects.toThrow('上传已取消');
  expect(uploads).toEqual([]);
  await upload(sized(limits.maxBytes));
  expect(uploads).toHaveLength(1);
});

test('an upload ends with its cancel, with the network, the account and the page, and the desktop host hears of it', async () => {
  const uploads = await serveUploads('', 0);
  const dropRequest = vi.fn();
  vi.stubGlobal('telvaroDesktop', { dropRequest });
  onTestFinished(() => void vi.unstubAllGlobals());
  const start = async (options?: Partial<UploadOptions>) => {
    const before = uploads.length;
    const uploading = upload(file, options).catch(({ message }: Error) => message);
    await vi.waitFor(() => expect(uploads.length).toBeGreaterThan(before));
    return { uploading };
  };
  const cancel = new AbortController();
  const cancelled = await start({ signal: cancel.signal });
  cancel.abort();
  expect(await cancelled.uploading).toBe('上传已取消');

  const ofAnother = await start();
  saveSignInSession({ accessToken: 'a2', refreshToken: 'r2', userId: '8' });
  expect(await ofAnother.uploading).toBe('登录状态已变化，请重新登录后上传');

  const ofLeftPage = await start();
  window.dispatchEvent(new Event('pagehide'));
  expect(await ofLeftPage.uploading).toBe('上传已取消');
  expect(dropRequest.mock.calls.flat()).toEqual(uploads.map(({ request }) => request.headers['x-request-id']));

  address.current = 'http://127.0.0.1:1';
  await expect(upload(file)).rejects.toThrow('网络中断，上传失败');
});
