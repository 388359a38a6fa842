import { asRecord } from '#web/shared/api/answerReaders.ts';
import { parseJsonKeepingLongIds } from '#web/shared/api/longIds.ts';
import { shownFileName } from '#web/shared/files/attachments.ts';
import { textOf } from './reading.ts';

export type CatalogMediaItem = Readonly<ReturnType<typeof mediaItem>>;

/** Files come as a list or as the JSON text of one. Only those with a web address, or a path of the service's own, can be shown. */
export function mediaItems(value: unknown): CatalogMediaItem[] {
  const files = parseJsonKeepingLongIds(value);
  if (!Array.isArray(files)) return [];
  return files
    .filter((file) => asRecord(file) || (typeof file === 'string' && file))
    .map(mediaItem)
    .filter(({ src }) => /^(https?:\/\/|\/(?!\/))/.test(src));
}

function mediaItem(entry: unknown, index: number) {
  const file = asRecord(entry) ?? { url: entry };
  const src = textOf(file.url || file.src || file.fileUrl);
  const poster = textOf(file.poster || file.coverUrl);
  const extension = textOf(file.ext) || extensionOf(textOf(file.name)) || extensionOf(src.replace(/[?#].*$/s, ''));
  const kind = mediaKind(textOf(file.kind || file.type).toLowerCase(), extension.toLowerCase());
  return {
    /** The place in the service's list, counting entries that are left out here. */
    index,
    src,
    kind,
    poster,
    cover: kind === 'video' ? poster : src,
    alt: shownFileName(textOf(file.alt || file.name)) || '能力案例',
  };
}

const extensionOf = (name: string) => /\.([a-z\d]+)$/i.exec(name)?.[1] ?? '';

const mediaKind = (type: string, extension: string) =>
  mediaKinds.find((row) => row.type.test(type) || row.extension.test(extension))?.kind ?? 'document';

/** The first that fits: a PDF is a document, whatever else it calls itself. */
const mediaKinds = [
  {
    kind: 'document',
    type: /^(document|doc|file)$|^(application|text)\//,
    extension: /^(pdf|docx?|xlsx?|pptx?|txt|csv|md|zip|rar|7z)$/,
  },
  { kind: 'video', type: /^video$|^video\//, extension: /^(mp4|webm|mov|avi|rmvb)$/ },
  { kind: 'image', type: /^(image|img|photo)$|^image\//, extension: /^(png|jpe?g|gif|webp|bmp|avif|svg)$/ },
] as const;
