import { expect, onTestFinished, test, vi } from 'vitest';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { currentUserId, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { testCommand } from '#web/testCommand.ts';
import { json, serve } from '#web/testService.ts';
import { createLifecycleController, type LifecycleDraft } from './lifecycleController.ts';

interface Note extends LifecycleDraft<{ text: string }, string> {
  readonly text: string;
  readonly aside?: string;
  readonly basis?: string;
}

const openController = (offers = (_requestKey: string) => true) =>
  createLifecycleController<string, Note, { text: string }, string>({
    read: () => httpClient.get('/controller').then((answer) => pickText(recordOrEmpty(answer), 'requestKey')),
    drafts: storedRecord('local', `controller:${currentUserId()}`, (value) => value as Note),
    draftOf: (requestKey) => ({ text: '', basis: requestKey }),
    offers,
    payload: ({ text }) => ({ text }),
    send: ({ payload, requestId }) => httpClient.post('/controller', payload, { requestId }).then(String),
    confirms: (requestKey, { requestId }) => requestKey === requestId,
    said: () => '已确认',
    stateOf: (requestKey) => requestKey,
    texts: {
      unread: '',
      refused: '',
      unconfirmed: '结果未确认。',
      answered: '',
      unsaved: '',
      undrafted: '',
      confirmedUnremoved: '记录仍在',
      refusedUnremoved: '',
    },
  });

test('whatever happens on the way, what a controller sends takes effect once and is shown as done only when read back', () =>
  testCommand(
    {
      open() {
        const controller = openController();
        return { ...controller, check: controller.refresh };
      },
      async begin(controller, choice) {
        await controller.refresh();
        controller.edit({ text: `第${choice}版` });
        await controller.submit();
      },
      shownDone: (controller) => controller.getState().confirmed?.requestId,
      receipt: ({ requestId }) => requestId,
      records: (effects) => ({ requestKey: effects.at(-1)?.requestId }),
      isSingle: (call, earlier) => call.body === earlier.body,
    },
    { numRuns: 500 },
  ));

test('what one window has sent is neither written over, carried on nor brought back by what is done in another', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let isWorking = false;
  let requestKey = '';
  serve(({ method, headers }) => {
    if (method === 'GET') return json({ code: 0, data: { requestKey } });
    if (!isWorking) return json({ code: 500 });
    requestKey = headers.get('X-Request-Id') ?? '';
    return json({ code: 0, data: requestKey });
  });
  const [one, other] = [openController(), openController()];
  await Promise.all([one.refresh(), other.refresh()]);
  one.edit({ text: '甲' });
  await one.submit();
  other.edit({ text: '乙' });
  const sent = one.getState().held;
  expect([sent?.payload, openController().getState().held]).toEqual([{ text: '甲' }, sent]);

  isWorking = true;
  await other.submit();
  expect(requestKey).toBe('');

  await other.refresh();
  await one.resume();
  other.edit({ text: '乙' });
  expect([one.getState().confirmed?.requestId, openController().getState().held]).toEqual([sent?.requestId, undefined]);
});

test('what was said of a command goes once the record has moved on', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let requestKey = 'V1';
  serve(({ method, headers }) => {
    if (method === 'POST') requestKey = headers.get('X-Request-Id') ?? '';
    return json({ code: 0, data: method === 'POST' ? requestKey : { requestKey } });
  });
  const controller = openController();
  await controller.refresh();
  await controller.submit();
  await controller.refresh();
  expect(controller.getState().notice).toBe('已确认');
  requestKey = 'V2';
  await controller.refresh();
  expect(controller.getState()).toMatchObject({ notice: '', confirmed: undefined });
});

test('two windows write on one draft, and neither wipes out what was typed in the other', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  serve(() => json({ code: 0, data: { requestKey: 'V1' } }));
  const [one, other] = [openController(), openController()];
  onTestFinished(one.subscribe(() => {}));
  await Promise.all([one.refresh(), other.refresh()]);
  one.edit({ text: '甲' });
  other.edit({ aside: '乙' });
  dispatchEvent(new StorageEvent('storage'));
  expect(one.getState().draft).toMatchObject({ text: '甲', aside: '乙' });
});

test('what was being written when the record closed stays until its writer lets go of it', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let requestKey = 'V1';
  let isMine = true;
  serve(() => json(isMine ? { code: 0, data: { requestKey } } : { code: 403, msg: '当前账号不是负责人' }));
  const controller = openController((key) => key === 'V1');
  await controller.refresh();
  controller.edit({ text: '甲' });
  expect(controller.unsent()).toBeUndefined();
  requestKey = '已验收';
  await controller.refresh();
  expect([controller.getState().draft?.text, controller.unsent()?.text]).toEqual(['', '甲']);
  const later = openController();
  expect(later.unsent()).toBeUndefined();
  isMine = false;
  await later.refresh();
  expect(later.unsent()?.text).toBe('甲');
  controller.forgetUnsent();
  expect(controller.unsent()).toBeUndefined();
});

test('whoever loses the work while they write on it finds their text, and no form', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let isMine = true;
  serve(() => json(isMine ? { code: 0, data: { requestKey: 'V1' } } : { code: 403, msg: '当前账号不是负责人' }));
  const controller = openController();
  await controller.refresh();
  controller.edit({ text: '甲' });
  isMine = false;
  await controller.submit();
  expect(controller.getState()).toMatchObject({ data: undefined, error: '当前账号不是负责人', readError: '当前账号不是负责人' });
  expect(controller.unsent()?.text).toBe('甲');
});

test('a repeat that is refused ends nothing, but says why; a record that cannot be removed is owned up to', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  const answers = [{ code: 503 }, { code: 409, msg: '版本已变化' }];
  let requestKey = '';
  serve(({ method, headers }) => {
    if (method === 'GET') return json({ code: 0, data: { requestKey } });
    const answer = answers.shift();
    requestKey = answer ? '' : (headers.get('X-Request-Id') ?? '');
    return json(answer ?? { code: 0, data: requestKey });
  });
  const controller = openController();
  await controller.refresh();
  controller.edit({ text: '甲' });
  await controller.submit();
  await controller.resume();
  expect(controller.getState()).toMatchObject({ held: { payload: { text: '甲' } }, error: '结果未确认。平台答复：版本已变化' });

  vi.spyOn(Storage.prototype, 'removeItem').mockImplementation(() => {
    throw new DOMException('refused', 'SecurityError');
  });
  await controller.resume();
  expect(controller.getState()).toMatchObject({ notice: '已确认', error: '记录仍在' });
});

test('a draft that nobody has touched follows the record, and what was written stays though the storage refuses it', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let requestKey = 'V1';
  serve(() => json({ code: 0, data: { requestKey } }));
  const controller = openController();
  await controller.refresh();
  requestKey = 'V2';
  await controller.refresh();
  expect(controller.getState().draft).toMatchObject({ text: '', basis: 'V2' });

  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  controller.edit({ text: '甲' });
  requestKey = 'V3';
  await controller.refresh();
  expect(controller.getState().draft).toMatchObject({ text: '甲', basis: 'V2' });
});
