import { asRecord, parsedOf, pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { halfCharacter, jsonText, textOr } from '#web/shared/format/text.ts';

export interface EvidenceEntry {
  readonly key: string;
  readonly kind: 'file' | 'link' | 'note';
  readonly label: string;
  /** Where a file or a link leads. */
  readonly url?: string;
  readonly text?: string;
}

/** Whether the evidence itself gives the label, and not this reading. */
type Entry = EvidenceEntry & { readonly isNamed: boolean };

/** What a provider has handed in beside the note, as a list that can be read. Providers write it in many forms. */
export function readDeliveryEvidence(value: unknown) {
  const collector = new DeliveryEvidenceCollector();
  collector.visit(value, 0, '');
  return collector.result(value);
}

const containers = [
  'attachmentUrls',
  'attachments',
  'files',
  'fileList',
  'urls',
  'links',
  'images',
  'items',
  'evidenceItems',
  'evidence',
  'deliveryEvidence',
  'list',
];
const addressNames = ['url', 'fileUrl', 'downloadUrl', 'href', 'link', 'src', 'path', 'previewUrl'];
const titleNames = ['name', 'fileName', 'filename', 'originalName', 'title', 'label'];
const textNames = ['text', 'note', 'content', 'description', 'desc', 'remark', 'value'];
const fileMarkers = ['fileName', 'filename', 'originalName', 'size', 'fileSize', 'mimeType', 'contentType'];
const fileEnding = /\.(pdf|docx?|xlsx?|pptx?|csv|txt|md|zip|rar|7z|tar|gz|png|jpe?g|gif|webp|svg|mp4|mov|mp3|wav|json|xml|html?)$/i;
const ownLabel = /^(证据|附件|文字证据|文字说明)( \d+)?$/;
const deepestLevel = 5;
const longestRaw = 500;

const isAddress = (text: string) => /^https?:\/\/\S+$/i.test(text);

export class DeliveryEvidenceCollector {
  readonly #entries = new Map<string, Entry>();
  #versionNote = '';
  #sawDeliveryNote = false;
  #noteCount = 0;

  addUrl(url: string, name = '', text = '', isFile = false): void {
    const key = `url:${url}`;
    const known = this.#entries.get(key);
    const isNamed = name !== '' && !ownLabel.test(name);
    const label = isNamed ? name : addressLabel(url);
    const description = text === url || text === label ? '' : text;
    const takesName = isNamed && !known?.isNamed;
    this.#entries.set(key, {
      key,
      kind: isFile || fileEnding.test(addressPath(url)) ? 'file' : (known?.kind ?? 'link'),
      label: known && !takesName ? known.label : label,
      url,
      text: known?.text || description || undefined,
      isNamed: isNamed || known?.isNamed === true,
    });
  }

  addNote(typed: string, name = ''): void {
    const text = typed.trim();
    const key = `note:${text}`;
    if (isAddress(text)) this.addUrl(text, name);
    if (!text || isAddress(text) || this.#entries.has(key)) return;
    this.#noteCount += 1;
    this.#entries.set(key, { key, kind: 'note', label: name || `文字证据 ${this.#noteCount}`, text, isNamed: true });
  }

  /** Gives whether there was anything to read in it. */
  addRecord(record: Row, fallbackName = ''): boolean {
    const name = pickText(record, ...titleNames);
    const place = pickText(record, ...addressNames);
    const address = [place, pickText(record, 'value')].find(isAddress);
    const text = textNames.map((field) => pickText(record, field)).find((text) => text && text !== address) ?? '';
    if (address) this.addUrl(address, name, text, pickText(record, ...fileMarkers) !== '');
    else if (text) this.addNote(text, name || fallbackName);
    else if (place) this.addNote(place, name || fallbackName || '附件地址');
    return Boolean(address || text || place);
  }

  visit(value: unknown, level: number, label: string): void {
    if (level > deepestLevel) return;
    const record = asRecord(value);
    const text = textOr(value);
    const parsed = typeof value === 'string' && /^[{[]/.test(text) ? parsedOf(text) : undefined;
    if (record) this.visitObject(record, level);
    else if (Array.isArray(value)) this.#visitList(value, level, label);
    else if (parsed !== undefined) this.visit(parsed, level + 1, label);
    else this.addNote(text, isAddress(text) ? '' : label);
  }

  #visitList(values: readonly unknown[], level: number, label: string): void {
    for (const [at, value] of values.entries()) {
      const ownLabel = `${label || '证据'} ${at + 1}`;
      const record = asRecord(value);
      const isEntry = record && !containers.some((name) => name in record);
      if (!isEntry || !this.addRecord(record, ownLabel)) this.visit(value, level + 1, ownLabel);
    }
  }

  visitObject(record: Row, level: number): void {
    const present = containers.filter((name) => name in record);
    for (const name of present) this.visit(record[name], level + 1, name === 'attachmentUrls' ? '附件' : '');
    const versionNote = pickText(record, 'versionNote');
    this.#versionNote ||= versionNote;
    // Shown apart.
    const hasDeliveryNote = 'deliveryNote' in record;
    this.#sawDeliveryNote ||= hasDeliveryNote;

    const text = pickText(record, 'text');
    const isWrapper = present.length > 0 || versionNote !== '' || hasDeliveryNote || text !== '';
    // An address of its own counts beside all that, and then the text describes it.
    if (!isWrapper || pickText(record, ...addressNames)) this.addRecord(record);
    else this.addNote(text, '文字说明');
  }

  result(value: unknown) {
    const entries: readonly EvidenceEntry[] = [...this.#entries.values()].map(({ isNamed: _isNamed, ...entry }) => entry);
    const isRead = entries.length > 0 || this.#versionNote !== '' || this.#sawDeliveryNote;
    // As it came, cut to a length, when nothing in it could be read.
    const unparsed = isRead ? '' : rawText(value);
    return { entries, versionNote: this.#versionNote, unparsed };
  }
}

function rawText(value: unknown): string {
  const raw = typeof value === 'string' ? value.trim() : jsonText(value);
  if (isHollow(value)) return '';
  return raw.length > longestRaw ? `${raw.slice(0, longestRaw).replace(halfCharacter, '')}…` : raw;
}

/** Lists and records around nothing, as they come with a delivery that is only a note. A provider may nest them deeper than a stack is. */
function isHollow(value: unknown, level = 0): boolean {
  if (level > deepestLevel) return false;
  if (typeof value === 'string') return !value.trim() || isHollow(parsedOf(value) ?? 0, level + 1);
  return (
    value === undefined || value === null || (typeof value === 'object' && Object.values(value).every((part) => isHollow(part, level + 1)))
  );
}

const addressPath = (url: string) => URL.parse(url)?.pathname ?? '';

/** What a file or a page is called by its address. */
function addressLabel(url: string): string {
  const lastPart = addressPath(url).split('/').filter(Boolean).at(-1);
  try {
    return lastPart ? decodeURIComponent(lastPart) : (URL.parse(url)?.host ?? url);
  } catch {
    return url;
  }
}
