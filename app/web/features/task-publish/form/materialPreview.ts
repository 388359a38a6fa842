/** What can be shown of a file without leaving the page. */
export type MaterialPreview = { readonly image: Blob } | { readonly text: string };

const images: readonly { readonly ending: RegExp; readonly type: string; readonly start: readonly number[] }[] = [
  { ending: /\.png$/i, type: 'image/png', start: [137, 80, 78, 71, 13, 10, 26, 10] },
  { ending: /\.jpe?g$/i, type: 'image/jpeg', start: [255, 216, 255] },
];

const longestText = 32 * 1024;

/** A name says what a file is meant to be, its first bytes whether it is that. */
export async function previewOf(file: Blob, name: string): Promise<MaterialPreview> {
  const bytes = new Uint8Array(await file.slice(0, 8).arrayBuffer());
  const image = images.find(({ ending, start }) => ending.test(name) && start.every((byte, at) => bytes[at] === byte));
  if (image) return { image: file.slice(0, file.size, image.type) };
  if (!/\.txt$/i.test(name)) return { text: '此文件类型请使用“下载查看”保存后，在对应应用中打开。' };

  const isCut = file.size > longestText;
  // A character that was cut in two at the end is left out.
  const text = new TextDecoder().decode(await file.slice(0, longestText).arrayBuffer(), { stream: isCut });
  return { text: isCut ? `${text}\n（仅预览前 32 KiB，请下载查看全文。）` : text };
}
