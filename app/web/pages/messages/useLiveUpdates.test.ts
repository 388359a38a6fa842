import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { composerOf } from '#web/features/messaging/composer/composerController.ts';
import { createInboxController } from '#web/features/messaging/list/inboxController.ts';
import { subscribeRealtime } from '#web/shared/realtime/subscribeRealtime.ts';
import { json, serve } from '#web/testService.ts';
import { useLiveUpdates } from './useLiveUpdates.ts';

vi.mock('#web/shared/realtime/subscribeRealtime.ts', () => ({ subscribeRealtime: vi.fn(() => () => {}) }));

let unread = 0;

/** Opens the list, and gives how often it has been read. */
async function open(chat?: Parameters<typeof useLiveUpdates>[1]) {
  unread = 2;
  const calls = serve(({ method, path }) => {
    if (method === 'POST') throw new TypeError('Failed to fetch');
    return json({ code: 0, data: path.endsWith('/inbox') ? [] : { totalUnread: unread } });
  });
  const inbox = createInboxController();
  void inbox.load();
  renderHook(() => useLiveUpdates(inbox, chat));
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

test('a message that was sent before hints came, and whose answer was lost, is looked for once they do', async () => {
  const chat = { id: '7', refresh: vi.fn(), fetchNewer: vi.fn(), refreshMessage: vi.fn() };
  const { reads, connect } = await open(chat);
  await vi.waitFor(() => expect(reads()).toBe(1));
  const composer = composerOf(chat.id);
  composer.edit({ text: '样稿收到了' });
  await composer.send();
  expect(chat.fetchNewer).not.toHaveBeenCalled();
  await connect(true);
  await vi.waitFor(() => expect(chat.fetchNewer).toHaveBeenCalledOnce());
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
