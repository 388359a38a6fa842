import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { clearSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createNoticeFeedController } from './noticeFeedController.ts';

beforeEach(() => {
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
});

/** A service with so many notices, of which `pageSize` fit in an answer. */
function openFeed({ count = 3, pageSize = 30, lastReadSeq = '0', stuckAt = '' } = {}) {
  const service = { count, lastReadSeq };
  const answer = ({ method, path, query, body }: Call) => {
    if (method === 'POST') return json({ code: 0, data: { lastReadSeq: service.lastReadSeq || JSON.parse(body).seq } });
    const [after, before] = [Number(query.get('afterSeq')), Number(query.get('beforeSeq') ?? service.count + 1)];
    const seqs = Array.from({ length: service.count }, (_, at) => at + 1).filter((seq) => seq > after && seq < before);
    const page = query.has('afterSeq') ? seqs.slice(0, pageSize) : seqs.slice(-pageSize);
    const list = page.map((seq) => ({ messageId: String(seq), seq, content: `通知 ${seq}` }));
    expect(path).toContain('/im/conversation/-1000/messages/sync');
    return json({ code: 0, data: { list, hasMore: page.length < seqs.length, nextAfterSeq: stuckAt || page.at(-1), lastReadSeq: 0 } });
  };
  const calls = serve(answer);
  const feed = createNoticeFeedController('-1000');
  const onRead = vi.fn();
  const leave = feed.open(onRead);
  onTestFinished(leave);
  const shown = () => Array.from(feed.getState().notices, ({ id }) => id).join(' ');
  return { feed, service, calls, onRead, shown, leave };
}

test('what is new is read on to its end, and what is older on demand', async () => {
  const { feed, service, shown } = openFeed({ count: 4, pageSize: 2 });
  await vi.waitFor(() => expect(shown()).toBe('3 4'));
  service.count = 9;
  await feed.refreshQuietly();
  expect(shown()).toBe('3 4 5 6 7 8 9');
  await feed.loadOlder();
  expect(shown()).toBe('1 2 3 4 5 6 7 8 9');
  expect(feed.getState().hasOlder).toBe(false);
});

test('a cursor that stands still is a failure, and what is there stays', async () => {
  const { feed, service, shown } = openFeed({ pageSize: 3, stuckAt: '3' });
  await vi.waitFor(() => expect(shown()).toBe('1 2 3'));
  service.count = 9;
  await feed.refreshQuietly();
  expect(feed.getState().error).toBe('消息分页游标未推进，请重试');
  expect(shown()).toBe('1 2 3');
});

test('when the service knows of an earlier position, the notices are read anew', async () => {
  const { feed, service, onRead, shown } = openFeed({ count: 5, lastReadSeq: '2' });
  await vi.waitFor(() => expect(shown()).toBe('1 2 3 4 5'));
  service.count = 2;
  feed.markSeen('5');
  await vi.waitFor(() => expect(shown()).toBe('1 2'));
  expect(onRead).toHaveBeenCalledOnce();
  expect(feed.getState().receiptError).toBe('');
});

test('what was read stays read, though its reader goes on before the service has heard of it', async () => {
  const { feed, onRead, shown, leave } = openFeed({ lastReadSeq: '' });
  await vi.waitFor(() => expect(shown()).toBe('1 2 3'));
  feed.markSeen('3');
  leave();
  await vi.waitFor(() => expect(onRead).toHaveBeenCalledOnce());
});

test('nothing is read while nobody looks', async () => {
  const { feed, calls, shown } = openFeed();
  await vi.waitFor(() => expect(shown()).toBe('1 2 3'));
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  feed.markSeen('3');
  expect(calls.filter(({ method }) => method === 'POST')).toEqual([]);
});

test('another account sees none of it', async () => {
  const { feed, shown } = openFeed();
  await vi.waitFor(() => expect(shown()).toBe('1 2 3'));
  clearSession();
  expect(shown()).toBe('');
  expect(feed.getState()).toMatchObject({ error: '账号已切换，请重新进入消息', loading: false });
  await feed.refresh();
  expect(feed.getState().loading).toBe(false);
});
