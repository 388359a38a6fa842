import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { createInbox } from '#web/features/messaging/list/inbox.ts';
import { subscribeRealtime } from '#web/shared/realtime/subscribeRealtime.ts';
import { json, serve } from '#web/testService.ts';
import { useLiveUpdates } from './useLiveUpdates.ts';

vi.mock('#web/shared/realtime/subscribeRealtime.ts', () => ({ subscribeRealtime: vi.fn(() => () => {}) }));

let unread = 0;

/** Opens the list, and gives how often it has been read. */
async function open() {
  unread = 2;
  const calls = serve(({ path }) => json({ code: 0, data: path.endsWith('/inbox') ? [] : { totalUnread: unread } }));
  const inbox = createInbox();
  void inbox.load();
  renderHook(() => useLiveUpdates(inbox, undefined));
  const [hear, setConnected] = vi.mocked(subscribeRealtime).mock.lastCall ?? [];
  return {
    reads: () => calls.filter(({ path }) => path.endsWith('/inbox')).length,
    connect: (connected: boolean) => act(async () => setConnected?.(connected)),
    hear: () => act(async () => hear?.({ type: 'im.message', conversationId: '7' })),
  };
}

test('the list is read once as the page opens, again only for what came before hints did, and after each gap', async () => {
  const quiet = await open();
  await quiet.connect(true);
  await vi.waitFor(() => expect(quiet.reads()).toBe(1));
  await quiet.connect(false);
  await quiet.connect(true);
  await vi.waitFor(() => expect(quiet.reads()).toBe(2));

  const lively = await open();
  await vi.waitFor(() => expect(lively.reads()).toBe(1));
  unread = 3;
  await lively.connect(true);
  await vi.waitFor(() => expect(lively.reads()).toBe(2));
});

test('a hidden window reads nothing of what others write elsewhere, until it is seen again', async () => {
  const { reads, hear } = await open();
  await vi.waitFor(() => expect(reads()).toBe(1));
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  for (let count = 0; count < 3; count += 1) await hear();
  expect(reads()).toBe(1);
  visibility.mockRestore();
  await act(async () => document.dispatchEvent(new Event('visibilitychange')));
  await vi.waitFor(() => expect(reads()).toBe(2));
  // It may have stood beside another one, in which its user has read on.
  await act(async () => window.dispatchEvent(new Event('focus')));
  await vi.waitFor(() => expect(reads()).toBe(3));
});
