import { type ChatMessage, compareMessages } from './chatMessages.ts';

type Chunk = readonly ChatMessage[];

const chunkSize = 128;

/** What a message is recognised by when pages meet. */
export const messageKey = ({ clientMessageId, id }: ChatMessage): string => (clientMessageId ? `client:${clientMessageId}` : `id:${id}`);

/**
 * The messages of a conversation in their order, each once. A list never changes: a change gives another one,
 * which shares every chunk that it did not touch. So it costs the same in a conversation of any length.
 */
export class MessageList implements Iterable<ChatMessage> {
  static readonly empty = new MessageList([]);

  readonly length: number;
  /** For drawing: the same chunk holds the same messages. */
  readonly chunks: readonly Chunk[];
  /** Handed on from each list to the next. An older list that is changed once more makes its own anew. */
  #byKey: Map<string, ChatMessage> | undefined;

  private constructor(chunks: readonly Chunk[], byKey?: Map<string, ChatMessage>) {
    this.length = chunks.reduce((length, chunk) => length + chunk.length, 0);
    this.chunks = chunks;
    this.#byKey = byKey;
  }

  *[Symbol.iterator](): Iterator<ChatMessage> {
    for (const chunk of this.chunks) yield* chunk;
  }

  /** As in an array, a negative index counts from the end. */
  at(index: number): ChatMessage | undefined {
    let left = index < 0 ? index + this.length : index;
    for (const chunk of this.chunks) {
      if (left < chunk.length) return chunk[left];
      left -= chunk.length;
    }
    return undefined;
  }

  slice(start: number, end = this.length): readonly ChatMessage[] {
    let passed = 0;
    return this.chunks.flatMap((chunk) => {
      const from = passed;
      passed += chunk.length;
      return chunk.slice(Math.max(0, start - from), Math.max(0, end - from));
    });
  }

  /**
   * Takes messages out and puts a page in; of two copies of a message the page's counts.
   * A message whose copy says nothing new stays as it is, and so does the whole list when nothing changes.
   */
  exchange(leaving: Iterable<ChatMessage>, page: Iterable<ChatMessage>): MessageList {
    this.#byKey ??= keyed(this);
    const byKey = this.#byKey;
    const gone = new Set(leaving);
    const fresh: ChatMessage[] = [];
    for (const [key, message] of keyed(page)) {
      const known = byKey.get(key);
      if (known && isSame(known, message)) {
        gone.delete(known);
      } else {
        if (known) gone.add(known);
        fresh.push(message);
      }
    }

    const changes = [...gone, ...fresh].sort(compareMessages);
    const [first, last] = [changes[0], changes.at(-1)];
    if (!first || !last) return this;

    this.#byKey = undefined;
    for (const message of gone) byKey.delete(messageKey(message));
    for (const message of fresh) byKey.set(messageKey(message), message);
    const start = Math.max(0, boundary(this.chunks, beginsAfter(first)) - 1);
    const end = boundary(this.chunks, beginsAfter(last));
    const kept = this.chunks.slice(start, end).flatMap((chunk) => chunk.filter((message) => !gone.has(message)));
    const changed = inChunks([...kept, ...fresh].sort(compareMessages));
    return new MessageList([...this.chunks.slice(0, start), ...changed, ...this.chunks.slice(end)], byKey);
  }
}

/** Where in an ordered list the items begin for which `isPast` holds, as it does for all that follow. */
export function boundary<T>(items: { readonly length: number; at(index: number): T | undefined }, isPast: (item: T) => boolean): number {
  let low = 0;
  let high = items.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    const item = items.at(middle);
    if (item !== undefined && isPast(item)) high = middle;
    else low = middle + 1;
  }
  return low;
}

const keyed = (messages: Iterable<ChatMessage>) => new Map(Array.from(messages, (message) => [messageKey(message), message]));

const isSame = (one: ChatMessage, other: ChatMessage) => JSON.stringify(one) === JSON.stringify(other);

const beginsAfter =
  (message: ChatMessage) =>
  ([first]: Chunk) =>
    first !== undefined && compareMessages(first, message) > 0;

const inChunks = (messages: Chunk): readonly Chunk[] =>
  Array.from({ length: Math.ceil(messages.length / chunkSize) }, (_, index) => messages.slice(index * chunkSize, (index + 1) * chunkSize));
