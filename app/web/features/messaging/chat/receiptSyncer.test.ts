import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { confirmReceiptLenient } from '#web/features/messaging/messageSeq.ts';
import { createReceiptSyncer, type ReceiptSyncerOptions } from './receiptSyncer.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

/** A syncer whose posts are answered by hand. */
function syncer(options: Partial<ReceiptSyncerOptions> = {}) {
  const posts: { seq: string; signal: AbortSignal; confirm: (lastReadSeq: string) => void; fail: (reason: Error) => void }[] = [];
  const errors: string[] = [];
  const made = createReceiptSyncer({
    kind: 'read',
    post: (seq, signal) =>
      new Promise((resolve, fail) => void posts.push({ seq, signal, fail, confirm: (lastReadSeq) => resolve({ lastReadSeq }) })),
    onError: (text) => errors.push(text),
    ...options,
  });
  const settle = () => vi.advanceTimersByTimeAsync(0);
  return { ...made, posts, errors, settle, posted: () => posts.map(({ seq }) => seq).join(' ') };
}

test('only the furthest position is posted, one post at a time', async () => {
  const { advance, seed, confirmed, posts, posted, settle } = syncer();
  seed('4');
  advance('4');
  advance('5');
  advance('3');
  advance('6');
  advance('7');
  expect(posted()).toBe('5');
  posts[0]?.confirm('5');
  await settle();
  expect(posted()).toBe('5 7');
  posts[1]?.confirm('9');
  await settle();
  advance('8');
  expect([posted(), confirmed()]).toEqual(['5 7', '9']);
});

test('failures are tried again ever more slowly, then given up with one text; a retry makes it good', async () => {
  const { advance, retry, posts, errors, settle, stop } = syncer();
  const waits: number[] = [];
  advance('5');
  for (let failure = 0; failure < 6; failure += 1) {
    posts.at(-1)?.fail(new Error('忙'));
    await settle();
    // The new position waits with the old one.
    advance(`${6 + failure}`);
    const [before, began] = [posts.length, Date.now()];
    await vi.advanceTimersToNextTimerAsync();
    waits.push(Date.now() - began);
    expect(posts.length).toBe(before + 1);
  }
  expect([waits, errors]).toEqual([[1_000, 2_000, 4_000, 8_000, 16_000, 30_000], []]);
  posts.at(-1)?.fail(new Error('忙'));
  await settle();
  advance('20');
  expect([errors, posts.length]).toEqual([['忙'], 7]);

  retry();
  posts.at(-1)?.confirm('20');
  await settle();
  expect([posts.at(-1)?.seq, errors]).toEqual(['20', ['忙', '']]);
  stop();
});

test('an answer that stays behind is a failure, unless the rule is lenient', async () => {
  const strict = syncer();
  strict.advance('5');
  strict.posts[0]?.confirm('4');
  await strict.settle();
  expect([strict.confirmed(), vi.getTimerCount()]).toEqual(['', 1]);
  strict.stop();

  const lenient = syncer({ confirm: confirmReceiptLenient });
  lenient.advance('5');
  lenient.posts[0]?.confirm('4');
  await lenient.settle();
  expect(lenient.confirmed()).toBe('5');
});

test('what the service turns out to know already clears the error without a post', async () => {
  const { advance, seed, retry, posts, errors, settle } = syncer();
  advance('5');
  for (let failure = 0; failure < 7; failure += 1) {
    posts.at(-1)?.fail(new Error(''));
    await settle();
    await vi.advanceTimersToNextTimerAsync();
  }
  seed('5');
  retry();
  expect([posts.length, errors]).toEqual([7, ['回执同步失败', '']]);
});

test('nothing is read that cannot be seen, and nothing is posted for another user', async () => {
  let [visible, current] = [false, true];
  const onConfirmed = vi.fn();
  const { advance, posts, settle } = syncer({ canAdvance: () => visible, isCurrent: () => current, onConfirmed });
  advance('5');
  expect(posts).toEqual([]);
  visible = true;
  advance('5');
  current = false;
  posts[0]?.confirm('5');
  await settle();
  current = true;
  advance('6');
  expect([posts.length, posts[0]?.signal.aborted, onConfirmed.mock.calls.length]).toEqual([1, true, 0]);
});
