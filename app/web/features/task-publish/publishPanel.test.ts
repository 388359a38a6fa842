import { beforeEach, expect, test } from 'vitest';
import { RequestError, staleSessionError } from '#web/shared/api/requestError.ts';
import { clearSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { createPublishPanel, heldRecord, startPanel } from './publishPanel.ts';
import { PublishBundleError } from './readPublishBundle.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

const refusal = (code: number) => new RequestError(`${code}`, { code, httpStatus: 200 });
const fails = (failure: Error) => () => Promise.reject(failure);
const answers = async () => '好';

function openPanel() {
  const pending = heldRecord<string>();
  const panel = createPublishPanel({ initial: { ...startPanel, text: '' }, pending, fallback: '操作失败，输入保留。' });
  const save = (request: () => Promise<string>, readBack: () => Promise<string>) =>
    panel.run(async ({ send, still }) => {
      await send('save', request);
      const text = await still(readBack());
      pending.remove();
      return { text, notice: '已保存' };
    });
  return { panel, pending, save };
}

test.each([
  ['confirmed', answers, answers, 'ready', undefined],
  ['refused', fails(refusal(400)), answers, 'error', undefined],
  ['overtaken', fails(refusal(409)), answers, 'conflict', undefined],
  ['without an answer', fails(new RequestError('网络连接失败')), answers, 'unknown', 'save'],
  ['stopped by the client itself', fails(staleSessionError()), answers, 'unknown', 'save'],
  ['taken, and then not to be read', answers, fails(refusal(429)), 'unknown', 'save'],
])('a write that is %s', async (_name, request, readBack, phase, open) => {
  const { panel, pending, save } = openPanel();
  expect(await save(request, readBack)).toBe(phase === 'ready');
  expect([panel.getState().phase, panel.getState().busy, pending.read()]).toEqual([phase, false, open]);
});

test('a failure without a text is told in the words of the page', async () => {
  const { panel, save } = openPanel();
  await save(fails(new Error('')), answers);
  expect(panel.getState().error).toBe('操作失败，输入保留。');
});

test('who has moved on stays in view until it is read again', async () => {
  const { panel } = openPanel();
  await panel.run(fails(new PublishBundleError('blocked', '任务已进入审核')));
  await panel.run(fails(new RequestError('网络连接失败')));
  expect(panel.getState()).toMatchObject({ phase: 'blocked', error: '网络连接失败' });
  await panel.run(async () => ({}));
  expect(panel.getState()).toMatchObject({ phase: 'ready', error: '' });
});

test('a window that another account has taken shows and ends nothing any more', async () => {
  const { panel, pending, save } = openPanel();
  const running = save(async () => {
    clearSession();
    throw refusal(400);
  }, answers);
  expect([await running, await panel.run(async () => ({ text: '别人的' }))]).toEqual([false, false]);
  expect([panel.getState().text, pending.read()]).toEqual(['', 'save']);
});
