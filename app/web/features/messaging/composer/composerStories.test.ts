import { AsyncLocalStorage } from 'node:async_hooks';
import fc from 'fast-check';
import { expect, onTestFinished, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { createComposerController } from './composerController.ts';

/** A window of the browser. */
interface Window {
  /** Nothing goes on in it any more. */
  isClosed: boolean;
  /** What it knows of the record that all windows share. */
  heard: string | null;
}

const here = new AsyncLocalStorage<Window>();

const fate = fc.oneof(
  { weight: 6, arbitrary: fc.constant('ok') },
  { weight: 4, arbitrary: fc.constantFrom('lost request', 'lost answer', 'failure', 'refusal', 'too many requests') },
);
const kinds = ['write', 'write', 'write', 'send', 'send', 'send', 'wait', 'wait', 'take back', 'resend', 'read'];
const eventOf = (windows: number, ...further: readonly string[]) =>
  fc.record({
    kind: fc.constantFrom(...kinds, ...further),
    at: fc.nat(windows - 1),
    // The service may answer one window before it has heard of what its user does in the other.
    isAnsweredMeanwhile: fc.boolean(),
  });
type Event = typeof eventOf extends (...args: never[]) => fc.Arbitrary<infer Value> ? Value : never;

test.each([
  ['in two windows, which may be closed,', eventOf(2, 'close', 'send in both')],
  // What does not fit into the storage the other window cannot know.
  ['in one window, though the storage is full at times,', eventOf(1, 'fill', 'free')],
])('whatever is written and sent %s arrives once, or waits for its writer in both', async (_name, event) => {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '10086' });
  const storage = shareStorage();
  const stories = fc.array(event, { minLength: 4, maxLength: 25 });
  const fates = fc.array(fate, { maxLength: 20 });
  const tell = (events: readonly Event[], answers: readonly string[]) => tellStory(events, [...answers], storage);
  await fc.assert(fc.asyncProperty(stories, fates, tell), { numRuns: 500 });
});

async function tellStory(events: readonly Event[], fates: string[], storage: ReturnType<typeof shareStorage>) {
  storage.stored = null;
  storage.isFull = false;
  const service = openService(fates);
  const locks = provideLocks();
  const open = () => {
    const window: Window = { isClosed: false, heard: storage.stored };
    return { window, composer: here.run(window, () => createComposerController('7', '10086')) };
  };
  const windows = [open(), open()];
  let words = 0;
  /** What its writer knows to have arrived before it was changed, and may send once more. */
  const told: string[] = [];

  /** What goes on by itself, until the service has to answer. */
  async function settle() {
    const isBusy = () => windows.some(({ composer }) => composer.getState().sending) && !service.isAsked();
    for (let turns = 0; turns === 0 || (isBusy() && turns < 100); turns += 1) await new Promise(setImmediate);
  }

  /** The windows hear of each other. */
  async function hear() {
    for (const { window, composer } of [...windows, ...windows]) {
      window.heard = storage.stored;
      here.run(window, () => composer.subscribe(() => undefined)());
      for (const { refusal, text } of composer.getState().outgoing) if (refusal?.includes('已送达')) told.push(...wordsIn([text]));
    }
    await settle();
  }

  async function answerAll() {
    while (service.isAsked()) {
      service.answer();
      await settle();
    }
    await hear();
  }

  const acts: Record<string, (composer: ReturnType<typeof createComposerController>) => unknown> = {
    write: ({ edit, getState }) => edit({ text: `${getState().draft.text}<${++words}>` }),
    send: ({ send }) => send(),
    'send in both': ({ send }) => send(),
    resend: ({ resend }) => resend(),
    read: ({ recognise }) => recognise(service.messages),
    'take back': ({ takeBack, getState }) => getState().outgoing[0] && takeBack(getState().outgoing[0]!),
  };

  for (const { kind, at, isAnsweredMeanwhile } of events) {
    const { window, composer } = windows[at]!;
    if (kind === 'fill' || kind === 'free') storage.isFull = kind === 'fill';
    // Before either has heard of the other.
    const acting = kind === 'send in both' ? windows : [{ window, composer }];
    for (const actor of acting) here.run(actor.window, () => void acts[kind]?.(actor.composer));
    // What is still on its way when a window closes arrives now or never: nobody could know of it later.
    window.isClosed = kind === 'close';
    if (isAnsweredMeanwhile || kind === 'wait' || kind === 'close') service.answer();
    await settle();
    if (window.isClosed) {
      locks.pass();
      windows[at] = open();
    }
    await hear();
  }

  fates.length = 0;
  storage.isFull = false;
  here.run(windows[0]!.window, () => windows[0]!.composer.edit({}));
  await answerAll();

  const written = Array.from({ length: words }, (_, index) => `<${index + 1}>`).sort();
  const arrived = () => wordsIn(service.messages.map(({ content }) => content));
  for (const { window, composer } of windows) {
    here.run(window, () => composer.recognise(service.messages));
    const { draft, outgoing, sending } = composer.getState();
    const waiting = wordsIn([...outgoing.map(({ text }) => text), draft.text]);
    expect([[...new Set([...arrived(), ...waiting])].sort(), waiting, sending]).toEqual([written, [...new Set(waiting)], false]);
  }

  // Sent, and once more if it was refused, whatever waits arrives once, or its writer is told that its first form had.
  for (const { window, composer } of [windows[0]!, windows[0]!]) {
    here.run(window, () => void composer.send());
    await settle();
    await answerAll();
  }
  const isNews = (word: string) => !told.includes(word);
  expect(arrived().filter(isNews)).toEqual(written.filter(isNews));
}

const wordsIn = (texts: readonly string[]) => texts.flatMap((text) => text.match(/<\d+>/g) ?? []).sort();

/** The windows share a record, and each hears late of what the others have made of it. */
function shareStorage() {
  const { getItem, setItem, removeItem } = Storage.prototype;
  const storage = { stored: null as string | null, isFull: false };
  const isShared = (key: string) => key.startsWith('telvaro-message-draft');
  const change = (value: string | null) => {
    const grows = (value?.length ?? 0) > (storage.stored?.length ?? 0);
    if (storage.isFull && grows) throw new DOMException('full', 'QuotaExceededError');
    storage.stored = value;
    const window = here.getStore();
    if (window) window.heard = value;
  };
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(function get(this: Storage, key) {
    return isShared(key) ? (here.getStore()?.heard ?? null) : getItem.call(this, key);
  });
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function set(this: Storage, key, value) {
    if (isShared(key)) change(value);
    else setItem.call(this, key, value);
  });
  vi.spyOn(Storage.prototype, 'removeItem').mockImplementation(function remove(this: Storage, key) {
    if (isShared(key)) change(null);
    else removeItem.call(this, key);
  });
  return storage;
}

/** It has each message once, by the id that the client gave it. */
function openService(fates: string[]) {
  const messages: { readonly messageId: string; readonly clientMessageId: string; readonly content: string }[] = [];
  const asked: (() => void)[] = [];
  const answers: Record<string, () => Response> = {
    ok: () => json({ code: 0, data: { messageId: 9 } }),
    failure: () => json({ code: 500, msg: '系统异常' }, 500),
    refusal: () => json({ code: 400, msg: '内容包含违规信息' }),
    'too many requests': () => json({ code: 429, msg: '请求过于频繁' }, 429),
  };
  serve(async ({ method, body }) => {
    const window = here.getStore();
    await new Promise<void>((resolve) => void asked.push(resolve));
    const next = fates.shift() ?? 'ok';
    if (method === 'GET' && next === 'ok') return json({ code: 0, data: { list: messages } });
    const message = JSON.parse(body || '{}');
    const isKnown = messages.some(({ clientMessageId }) => clientMessageId === message.clientMessageId);
    if (method === 'POST' && ['ok', 'lost answer'].includes(next) && !isKnown)
      messages.push({ ...message, messageId: String(messages.length + 1) });
    if (window?.isClosed) return new Promise(() => undefined);
    return answers[next]?.() ?? Promise.reject(new TypeError('Failed to fetch'));
  });
  return { messages, isAsked: () => asked.length > 0, answer: () => asked.shift()?.() };
}

/** The locks that the windows share. A closed one gives its own back. */
function provideLocks() {
  let waiting: { readonly window: Window | undefined; readonly begin: () => void }[] = [];
  let holder: Window | undefined;
  const pass = () => {
    if (holder && !holder.isClosed) return;
    waiting = waiting.filter(({ window }) => !window?.isClosed);
    const next = waiting.shift();
    holder = next?.window;
    next?.begin();
  };
  async function request(...parts: readonly unknown[]) {
    const work = parts.at(-1) as (lock: unknown) => unknown;
    const window = here.getStore();
    const isOnlyTried = parts.length === 3;
    if (isOnlyTried && holder && !holder.isClosed) return work(null);
    await new Promise<void>((begin) => {
      waiting.push({ window, begin });
      pass();
    });
    await work({});
    holder = undefined;
    pass();
  }
  Object.defineProperty(navigator, 'locks', { configurable: true, value: { request } });
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'locks'));
  return { pass };
}
