import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { createPublisherContact } from './publisherContact.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

test('a request whose answer was lost goes out again as the same one, another text as another', async () => {
  const lose = () => Promise.reject(new TypeError('Failed to fetch'));
  const answers = [lose, () => json({ code: 429, msg: '操作过于频繁' }), lose, () => json({ code: 0 })];
  const calls = serve(({ method }) => (method === 'POST' ? answers.shift()?.() : undefined) ?? json({ code: 0, data: { friends: [] } }));
  const contact = createPublisherContact('5', '');
  await contact.load();
  for (const message of ['你好', '你好', '在吗', '你好']) await contact.submit(message);
  const [first, ...ids] = calls.filter(({ method }) => method === 'POST').map(({ headers }) => headers.get('X-Request-Id'));
  expect(ids).toEqual([first, expect.not.stringMatching(String(first)), first]);
  expect(contact.getState()).toMatchObject({ requestSent: true, error: '' });
});

test('whoever has asked already is not invited to ask again, though the answer was lost', async () => {
  let friendRelation = 'none';
  const calls = serve(({ method, path }) => {
    if (path.endsWith('profile-card')) return json({ code: 0, data: { userId: 5, friendRelation } });
    if (method === 'GET') return json({ code: 0, data: { friends: [] } });
    friendRelation = 'outgoing_pending';
    return Promise.reject(new TypeError('Failed to fetch'));
  });
  const contact = createPublisherContact('5', '');
  await contact.load();
  expect(contact.getState()).toMatchObject({ requestSent: false });
  await contact.submit('你好');
  expect(contact.getState()).toMatchObject({ requestSent: true, error: '' });
  const later = createPublisherContact('5', '');
  await later.load();
  expect(later.getState()).toMatchObject({ requestSent: true });
  expect(calls.filter(({ method }) => method === 'POST')).toHaveLength(1);
});

test('whoever has become a friend can be written to, though the task is gone', async () => {
  const friends: object[] = [];
  serve(({ path }) => json(path.endsWith('task-detail') ? { code: 404, msg: '任务不存在' } : { code: 0, data: { friends } }));
  const contact = createPublisherContact('5', '61');
  await contact.load();
  await contact.submit('你好');
  friends.push({ friendUserId: 5 });
  await contact.load();
  expect(contact.getState()).toMatchObject({ requestSent: true, isFriend: true, error: '任务不存在' });
});

test.each([
  ['without a publisher', '', ''],
  ['for a task that is none', '5', '012'],
])('%s there is nothing to ask for', async (_name, publisherId, taskId) => {
  serve(() => json({ code: 0, data: { friends: [{ friendUserId: 5 }] } }));
  const contact = createPublisherContact(publisherId, taskId);
  await contact.load();
  expect(contact.getState()).toMatchObject({ error: '业务编号无效', loading: false, task: undefined });
});
