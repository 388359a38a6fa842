import { beforeEach, describe, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { toContactPerson } from './contactRecords.ts';
import { createContactSafety } from './contactSafety.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

const lost = () => Promise.reject(new TypeError('Failed to fetch'));
type Answer = (call: Call) => Response | Promise<Response>;

/** Answers each path that ends as a key says; all others with an empty record. */
const answering = (answers: Readonly<Record<string, Answer>>) =>
  serve((call) => Object.entries(answers).find(([end]) => call.path.endsWith(end))?.[1](call) ?? json({ code: 0, data: {} }));
const data = (value: unknown) => () => json({ code: 0, data: value });

const person = toContactPerson({ userId: 5, nickname: '赵可' });

describe('a person counts as blocked', () => {
  test.each([
    ['when the list says so, though the answer was lost', lost, [{ userId: 5 }], { blocked: true, error: '' }],
    ['not when the list says no', data(null), [], { blocked: undefined, error: '屏蔽状态未确认，请刷新后重试' }],
    ['not when it was refused', () => json({ code: 403, msg: '不能屏蔽' }), [], { blocked: undefined, error: '不能屏蔽' }],
  ])('%s', async (_name, write, blocks, state) => {
    answering({ 'friend/block': write, 'friend/blocks': data(blocks) });
    const safety = createContactSafety(person);
    expect(await safety.setBlocked(true)).toBe(state.blocked === true);
    expect(safety.getState()).toMatchObject({ ...state, busy: false });
  });
});

describe('a report', () => {
  const inConversation = {
    'friend/5/conversation': data({ conversationId: 30 }),
    'conversation/30': data({ members: [{ userId: 7 }, { userId: 5 }] }),
  };
  const reportsIn = (calls: readonly Call[]) => calls.filter(({ path }) => path.endsWith('im/report')).map(({ body }) => JSON.parse(body));

  test('goes out again as it was after a lost answer', async () => {
    const answers = [lost, () => json({ code: 429, msg: '操作过于频繁' }), data({ reportNo: 'R1' })];
    const calls = answering({
      ...inConversation,
      'im/report': () => answers.shift()?.() ?? lost(),
      'im/reports': data([{ reportNo: 'R1' }]),
    });
    const safety = createContactSafety(person);
    for (const text of [' 广告 ', '新的话']) {
      expect(await safety.report(text)).toBe(false);
      expect(safety.getState().error).toBe('举报回执未确认，请重试原举报，不会重复新建');
    }
    expect(await safety.report('别的话')).toBe(true);
    expect(safety.getState()).toMatchObject({ heldReport: undefined, error: '' });
    const [first, ...repeats] = reportsIn(calls);
    expect(first).toMatchObject({ targetId: '5', conversationId: '30', description: '广告' });
    expect(repeats).toEqual([first, first]);
  });

  test('is the same one in a window that was reloaded after a lost answer', async () => {
    const calls = answering({ ...inConversation, 'im/report': lost });
    for (const safety of [createContactSafety(person), createContactSafety(person)]) await safety.report('广告');
    const [first, second] = reportsIn(calls);
    expect(second).toEqual(first);
  });

  test('that was refused can be written anew, as another one', async () => {
    const calls = answering({ ...inConversation, 'im/report': () => json({ code: 400, msg: '说明过于简单' }) });
    const safety = createContactSafety(person);
    await safety.report('广告');
    expect(safety.getState()).toMatchObject({ heldReport: undefined, error: '说明过于简单' });
    await safety.report('每天都发广告');
    const [first, second] = reportsIn(calls);
    expect(second.description).toBe('每天都发广告');
    expect(second.requestKey).not.toBe(first.requestKey);
  });

  test('that the list does not show stays to be confirmed', async () => {
    answering({ ...inConversation, 'im/report': data({ reportNo: 'R1' }), 'im/reports': data([]) });
    const safety = createContactSafety(person);
    await safety.report('广告');
    expect(safety.getState().heldReport).toMatchObject({ description: '广告' });
  });

  test('needs both in one conversation', async () => {
    const calls = answering({ ...inConversation, 'conversation/30': data({ members: [{ userId: 7 }] }) });
    const safety = createContactSafety(person);
    await safety.report('广告');
    expect(safety.getState().error).toBe('无法确认举报双方的会话关系，请重新读取');
    expect(reportsIn(calls)).toEqual([]);
  });

  test('does not go out under another account', async () => {
    const calls = answering({
      ...inConversation,
      'conversation/30': () => {
        saveSignInSession({ accessToken: 'b', refreshToken: 'r', userId: '8' });
        return json({ code: 0, data: { members: [{ userId: 7 }, { userId: 5 }] } });
      },
    });
    await createContactSafety(person).report('广告');
    expect(reportsIn(calls)).toEqual([]);
  });
});
