import { beforeEach, expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { contactTaskPublisher } from './contactTaskPublisher.ts';

const signIn = (userId: string) => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });
const address = () => location.pathname + location.search;

beforeEach(() => {
  signIn('7');
  history.replaceState(null, '', '/tasks');
});

/** A service where 5 is a friend of the user. `onCard` answers the posting of a card. */
function serveFriends(onCard = () => json({ code: 0 })) {
  const calls = serve(({ path }) => {
    if (path.endsWith('/im/friends')) return json({ code: 0, data: { friends: [{ friendUserId: 5 }] } });
    return path.endsWith('/business-card') ? onCard() : json({ code: 0, data: { conversationId: 90 } });
  });
  return {
    calls,
    cards: () => calls.filter(({ path }) => path.endsWith('/conversation/90/business-card')).map(({ body }) => JSON.parse(body)),
  };
}

test('two quick clicks on a friend’s task send one card and lead to the conversation', async () => {
  const { calls, cards } = serveFriends();
  await Promise.all([contactTaskPublisher('5', '61'), contactTaskPublisher('5', '61')]);
  expect(cards()).toEqual([{ cardType: 'task', entityId: '61', clientMessageId: expect.stringMatching(/^[\da-f-]{36}$/) }]);
  expect([calls.length, address()]).toEqual([3, '/messages?conversation=90']);
});

test('a card keeps its id until it has been taken', async () => {
  const outcomes = [json({ code: 500, msg: '服务繁忙' }), json({ code: 0 }), json({ code: 0 })];
  const { cards } = serveFriends(() => outcomes.shift() ?? json({}, 500));
  await expect(contactTaskPublisher('5', '62')).rejects.toThrow('服务繁忙');
  expect(address()).toBe('/tasks');
  for (let attempt = 0; attempt < 2; attempt += 1) {
    history.replaceState(null, '', '/tasks');
    await contactTaskPublisher('5', '62');
  }
  const [failed, repeated, next] = cards().map(({ clientMessageId }) => clientMessageId);
  expect([repeated === failed, next === failed]).toEqual([true, false]);
});

test.each([
  ['without a task no card is sent', ['5'], 2, '/messages?conversation=90'],
  ['a stranger has to become a friend first', ['6', '61'], 1, '/friends/add?userId=6&taskId=61'],
  ['a stranger without a task, too', ['6'], 1, '/friends/add?userId=6'],
] as const)('%s', async (_name, [publisher, task], requests, target) => {
  const { calls } = serveFriends();
  await contactTaskPublisher(publisher, task);
  expect([calls.length, address()]).toEqual([requests, target]);
});

test.each([
  ['one’s own task', '7', '这是你自己发布的任务'],
  ['an id that is none', '012', '业务编号无效'],
])('%s is refused before anything is sent', async (_name, publisher, message) => {
  const { calls } = serveFriends();
  await expect(contactTaskPublisher(publisher, '61')).rejects.toThrow(message);
  expect(calls).toEqual([]);
});

test.each([
  ['gone to another page', () => history.replaceState(null, '', '/tasks?view=mine'), '/tasks?view=mine'],
  ['been replaced by another account', () => localStorage.setItem('telvaro_user_id', '8'), '/tasks'],
])('nobody is led away who has %s meanwhile', async (_name, leave, stays) => {
  const { calls } = serveFriends();
  const attempt = contactTaskPublisher('5', '61').catch(vi.fn());
  leave();
  await attempt;
  expect([calls.length, address()]).toEqual([1, stays]);
});
