import { createHash, randomUUID } from 'node:crypto';
import { fileAnswer } from '#local-service/core/answers.ts';
import { anyone, type Call, type Core, type Endpoints } from '#local-service/core/family.ts';
import { refuse } from '#local-service/core/refusal.ts';

export interface Attachment {
  readonly id: bigint;
  readonly ownerId: bigint;
  readonly storageKey: string;
  readonly sha256: string;
  readonly name: string;
  readonly mimeType: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly mediaDurationMs: number;
  scanStatus: string;
  /** Where it was sent, and who can see it there now. */
  readonly posts: { readonly conversationId: bigint; readonly readers: () => readonly bigint[] }[];
}

const largestFile = 50 * 1024 * 1024;
const scanTime = 4_000;
/** What stands there is for every visitor of a page: a portrait, what shows earlier work, the pictures of a post. */
const openDirectories = ['avatar', 'capability', 'community'];
/** Every virus scanner finds this harmless text. */
const testVirus = 'EICAR-STANDARD-ANTIVIRUS-TEST-FILE';
export const isInfected = (bytes: Uint8Array) => Buffer.from(bytes).includes(testVirus);

/** Uploaded files. Nobody gets at one before its scan has passed it. */
export function files({ newId, clock, publish }: Core) {
  const attachments = new Map<bigint, Attachment>();
  const open = new Set<Attachment>();

  function store(
    ownerId: bigint,
    { name, mimeType, bytes }: Pick<Attachment, 'name' | 'mimeType' | 'bytes'>,
    { scanStatus = 'clean', mediaDurationMs = 0 } = {},
  ): Attachment {
    const sha256 = createHash('sha256').update(bytes).digest('hex');
    const storageKey = `im-chat/${randomUUID()}`;
    const attachment = { id: newId(), ownerId, storageKey, sha256, name, mimeType, bytes, mediaDurationMs, scanStatus, posts: [] };
    attachments.set(attachment.id, attachment);
    return attachment;
  }

  function setScan(attachmentId: bigint, scanStatus: string) {
    const attachment = attachments.get(attachmentId);
    if (!attachment) return;
    attachment.scanStatus = scanStatus;
    for (const { conversationId, readers } of attachment.posts) {
      const frame = { type: 'im.attachment_mutation', conversationId, attachmentId, mutation: 'attachment_status_changed' };
      for (const userId of readers()) publish(userId, { ...frame, action: 'refetch_attachment', authoritative: false });
    }
  }

  const readable = ({ user, path }: Call) => {
    const attachment = attachments.get(path.id('id')) ?? refuse(404, '附件不存在或已被清理', 404);
    const mayRead = attachment.ownerId === user.id || attachment.posts.some(({ readers }) => readers().includes(user.id));
    if (!mayRead) refuse(403, '没有查看该附件的权限', 403);
    if (attachment.scanStatus === 'scanning') refuse(409, '附件正在安全扫描，请稍后重试');
    if (attachment.scanStatus !== 'clean') refuse(403, '附件未通过安全扫描', 403);
    return attachment;
  };

  const endpoints: Endpoints = {
    'POST file/upload': async ({ user, body }) => {
      const file = body.file('file');
      if (file.size === 0) refuse(400, '不能上传空文件');
      if (file.size > largestFile) refuse(413, '文件超过 50MB 上限', 413);

      const bytes = new Uint8Array(await file.arrayBuffer());
      const scanned = isInfected(bytes) ? 'infected' : 'clean';
      const content = { name: file.name, mimeType: file.type || 'application/octet-stream', bytes };
      const attachment = store(user.id, content, {
        scanStatus: 'scanning',
        mediaDurationMs: body.number('mediaDurationMs', 0),
      });
      clock.after(scanTime, () => setScan(attachment.id, scanned));
      if (!openDirectories.includes(body.text('directory', ''))) return receipt(attachment);
      open.add(attachment);
      return { ...receipt(attachment), url: `/app-api/vizid/app/file/open/${attachment.id}/${encodeURIComponent(attachment.name)}` };
    },

    // The name only tells pages what kind of file it is.
    'GET file/open/:id/:name': anyone(({ path }) => {
      const attachment = attachments.get(path.id('id'));
      if (!attachment || !open.has(attachment) || attachment.scanStatus === 'infected') return refuse(404, '文件不存在或已被清理', 404);
      return fileAnswer(attachment.bytes, attachment.mimeType);
    }),

    'GET file/im/attachment/:id/thumbnail': (call) => {
      const { mimeType, bytes } = readable(call);
      return mimeType.startsWith('image/') ? fileAnswer(bytes, mimeType) : refuse(404, '该附件没有缩略图', 404);
    },

    'GET file/im/attachment/:id/download': (call) => {
      const { name, mimeType, bytes } = readable(call);
      return fileAnswer(bytes, mimeType, name);
    },
  };

  return { endpoints, control: { setScan }, attachments, store };
}

export const downloadPath = ({ id }: Attachment) => `/app-api/vizid/app/file/im/attachment/${id}/download`;

const receipt = (attachment: Attachment) => ({
  attachmentId: attachment.id,
  storageKey: attachment.storageKey,
  sha256: attachment.sha256,
  downloadUrl: downloadPath(attachment),
  url: downloadPath(attachment),
  originalFilename: attachment.name,
  mimeType: attachment.mimeType,
  byteSize: attachment.bytes.byteLength,
  scanStatus: attachment.scanStatus,
  mediaDurationMs: attachment.mediaDurationMs,
});
