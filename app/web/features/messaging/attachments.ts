import { pathPart } from '#web/shared/api/apiPath.ts';

/** The rules of chat attachments: addresses, scan states and names. */

const attachmentPath = (id: string) => `/app-api/vizid/app/file/im/attachment/${pathPart(id)}`;

export const attachmentThumbnailPath = (id: string): string => `${attachmentPath(id)}/thumbnail`;
export const attachmentDownloadPath = (id: string): string => `${attachmentPath(id)}/download`;

export const isScanBlocked = (status: string): boolean => ['infected', 'blocked', 'quarantined', 'rejected'].includes(status.toLowerCase());
export const isScanPending = (status: string): boolean => ['pending', 'scanning', 'processing'].includes(status.toLowerCase());

/** The kind of message that carries such a file. */
export const attachmentContentType = (mimeType: string): string => /^(image|audio|video)\//i.exec(mimeType)?.[1]?.toLowerCase() ?? 'file';

export function attachmentSizeLabel(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return '大小待确认';
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KB`;
  return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

const longestName = 180;
const unnamed = '聊天附件';

/** A name that any system can store, whatever the sender called the file. */
export function safeDownloadName(name: string): string {
  const last = name.split(/[/\\]/).at(-1) ?? '';
  const safe = last
    .replace(/[<>:"|?*]/g, '_')
    .trim()
    .replace(/[. ]+$/, '');
  const allowed = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i.test(safe) ? `_${safe}` : safe;
  return allowed.slice(0, longestName) || unnamed;
}
