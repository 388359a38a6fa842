import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { imApi } from './imApi.ts';

const ok = (data: unknown = {}) => json({ code: 0, data });
const bodyOf = ({ body }: { readonly body: string }) => JSON.parse(body);

test('an older service, which has no cursors, gives its plain list to whoever asks for none', async () => {
  const calls = serve(({ path }) =>
    path.endsWith('/sync') ? json({ code: 500, msg: 'Cannot GET /im/conversation/5/messages/sync' }) : ok({ list: [] }),
  );
  await imApi.syncMessages('5', { limit: 50 });
  expect(calls.map(({ path, query }) => [path.split('/').at(-1), query.get('pageSize')])).toEqual([
    ['sync', null],
    ['messages', '50'],
  ]);
  await expect(imApi.syncMessages('5', { afterSeq: '9' })).rejects.toMatchObject({ code: 500 });
  expect(calls).toHaveLength(3);
});

test('another failure of the sync is passed on', async () => {
  const calls = serve(() => json({ code: 500, msg: '服务繁忙' }));
  await expect(imApi.syncMessages('5')).rejects.toThrow('服务繁忙');
  expect(calls).toHaveLength(1);
});

test('an id that no number can hold goes out as text', async () => {
  const calls = serve(() => ok({ messageId: 9 }));
  const [small, long] = ['42', '9007199254740993'];
  for (const id of [small, long]) {
    await imApi.blockUser(id);
    await imApi.transferOwner('5', id);
    const attachment = { attachmentId: id, attachmentStorageKey: 'k', attachmentSha256: 's', attachmentUrl: 'u' };
    await imApi.sendMessage('5', { content: '图', clientMessageId: 'c', attachment });
  }
  const ids = calls.map(bodyOf).map(({ targetUserId, newOwnerUserId, attachmentId }) => targetUserId ?? newOwnerUserId ?? attachmentId);
  expect(ids).toEqual([42, 42, 42, long, long, long]);
});

test('a message says only what it has', async () => {
  const calls = serve(() => ok({ messageId: 9 }));
  expect(await imApi.sendMessage('a/b', { content: '好', clientMessageId: 'c', replyToMessageId: '' })).toBe('9');
  expect([calls[0]?.path, calls.map(bodyOf)]).toEqual([
    '/app-api/vizid/app/im/conversation/a%2Fb/message',
    [{ content: '好', contentType: 'text', clientMessageId: 'c' }],
  ]);
});

test('each operation has an id of its own, and what is scheduled is the picked moment', async () => {
  const calls = serve(() => ok({ code: 'TOKEN' }));
  expect([await imApi.createInviteToken('5'), await imApi.createInviteToken('5')]).toEqual(['TOKEN', 'TOKEN']);
  const scheduledAt = new Date('2025-05-01T10:00:00+01:00');
  await imApi.scheduleMessage('5', { content: '早', scheduledAt, silent: false, clientMessageId: 'sched-1' });
  const [first, second, scheduled] = calls.map(bodyOf);
  expect(first.requestKey).toMatch(/^invite-token-.{36}$/);
  expect(second.requestKey).not.toBe(first.requestKey);
  expect(scheduled).toMatchObject({ scheduledAt: '2025-05-01 17:00:00', clientTimezone: 'Asia/Shanghai' });
});

test('a consent is revoked for one conversation only where one is named', async () => {
  const calls = serve(() => ok());
  await imApi.revokeAiConsent('summary', 'conversation', '5');
  await imApi.revokeAiConsent('summary', 'conversation', '');
  expect(calls.map(bodyOf).map(({ scopeType, conversationId }) => [scopeType, conversationId])).toEqual([
    ['conversation', '5'],
    ['user', undefined],
  ]);
});
