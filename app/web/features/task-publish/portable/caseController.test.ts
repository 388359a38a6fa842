import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { type Call, json, serve } from '#web/testService.ts';
import { createCaseController } from './caseController.ts';

const actions = ['message', 'edit', 'prepare', 'confirm', 'handoff', 'sim_dispatch'];

/** The one case of a service, which answers events as told. */
function openService() {
  const service = {
    revision: 1,
    onEvent: (): Response | undefined => undefined,
    result: json({ code: 404, msg: '没有结果' }, 404),
    calls: [] as readonly Call[],
    eventsOf: (kind: string) => service.calls.filter(({ body }) => body.includes(`"kind":"${kind}"`)).map(({ body }) => body),
  };
  service.calls = serve(({ method, path, body }) => {
    const caseId = method === 'POST' && path.endsWith('/cases') ? JSON.parse(body).case_id : path.split('/')[4];
    if (path.endsWith('/result')) return service.result;
    const refusal = path.endsWith('/events') ? service.onEvent() : undefined;
    if (refusal) return refusal;
    if (path.endsWith('/events')) service.revision += 1;
    return json({ code: 0, data: { case_id: caseId, phase: 'collecting', revision: service.revision, allowed_actions: actions } });
  });
  return service;
}

/** A window that opens the page, or reloads it. */
async function openPage() {
  const controller = createCaseController();
  onTestFinished(controller.stop);
  await controller.open();
  return controller;
}

async function openCase() {
  const controller = await openPage();
  await controller.startCase();
  return controller;
}

const lostAnswer = () => {
  throw new TypeError('Failed to fetch');
};

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

test('a case is begun again with the same body, another kind of case with a new id', async () => {
  const { calls } = openService();
  const controller = await openCase();
  await controller.startCase();
  controller.choosePack('facility-repair');
  await controller.startCase();
  const [first, again, other] = calls.filter(({ path }) => path.endsWith('/cases')).map(({ body }) => body);
  expect(again).toBe(first);
  expect(JSON.parse(other!)).toEqual({ case_id: controller.getState().caseId, pack_id: 'facility-repair', host_mode: 'simulation' });
  expect(other).not.toContain(JSON.parse(first!).case_id);
});

test('a confirmation without an answer outlives the window, and blocks until the case has moved on', async () => {
  const service = openService();
  service.onEvent = lostAnswer;
  await (await openCase()).send('confirm', { digest: 'd' });

  const controller = await openPage();
  await controller.send('handoff', {});
  expect(controller.getState().unconfirmed).toMatchObject({ kind: 'confirm', expected_revision: 1 });
  expect(service.eventsOf('handoff')).toEqual([]);

  await controller.retry();
  expect(new Set(service.eventsOf('confirm')).size).toBe(1);
  expect(service.eventsOf('confirm')).toHaveLength(2);

  service.revision = 2;
  await controller.refreshCase();
  expect(controller.getState().unconfirmed).toBeUndefined();
  expect((await openPage()).getState().unconfirmed).toBeUndefined();
});

test.each([
  ['a conflict', 409, 409, false],
  ['a refusal', 422, 422, false],
  ['a time-out', 408, 408, true],
  ['a failure', 500, 500, true],
])('after %s the event is open: %4$s', async (_name, code, status, isOpen) => {
  const service = openService();
  const controller = await openCase();
  service.onEvent = () => json({ detail: '方案已更新', code }, status);
  const reads = service.calls.length;
  await controller.send('prepare', {});
  expect(controller.getState()).toMatchObject({ error: '方案已更新', running: false });
  expect(controller.getState().unconfirmed !== undefined).toBe(isOpen);
  expect(service.calls.length - reads).toBe(code === 409 ? 2 : 1);
});

test('a dispatch is over only with its own result', async () => {
  const service = openService();
  const controller = await openCase();
  service.onEvent = lostAnswer;
  await controller.send('sim_dispatch', { assignee: 'R-12' });
  service.revision = 2;
  service.result = json({ code: 0, data: { status: 'processing' } });
  await controller.refreshCase();
  expect(controller.getState().unconfirmed).toBeDefined();

  service.result = json({ code: 404 }, 404);
  await controller.refreshCase();
  expect(controller.getState()).toMatchObject({ unconfirmed: undefined, error: '原派工请求未取得成功回执，请核对当前工单进度。' });
});

test('a case that the service has not got any more holds nobody up', async () => {
  const service = openService();
  service.onEvent = lostAnswer;
  await (await openCase()).send('sim_dispatch', { assignee: 'R-12' });
  serve(() => json({ code: 404, msg: '任务不存在' }, 404));
  const controller = await openPage();
  expect(controller.getState()).toMatchObject({ ready: true, unconfirmed: undefined, error: '' });
});

test('what is typed goes only with the event that sends it', async () => {
  const service = openService();
  const controller = await openCase();
  const typed = () => controller.getState().inputs;
  controller.type({ message: '两周内', fieldKey: 'budget', fieldValue: '3000' });
  await controller.refreshCase();
  await controller.send('handoff', {});
  service.onEvent = () => json({ code: 409, msg: '任务已更新' }, 409);
  await controller.saveField('edit');
  expect((await openPage()).getState().inputs).toEqual(typed());
  expect(typed()).toMatchObject({ message: '两周内', fieldValue: '3000' });

  service.onEvent = () => undefined;
  await controller.saveField('edit');
  expect(service.eventsOf('edit').at(-1)).toContain('{"fields":{"budget":"3000"}}');
  expect(typed()).toMatchObject({ message: '两周内', fieldKey: '', fieldValue: '' });
});

test('nothing is sent that could not be written down first', async () => {
  const service = openService();
  const controller = await openCase();
  const write = Storage.prototype.setItem;
  Storage.prototype.setItem = () => {
    throw new DOMException('full', 'QuotaExceededError');
  };
  await controller.send('confirm', { digest: 'd' });
  Storage.prototype.setItem = write;
  expect(service.eventsOf('confirm')).toEqual([]);
  expect(controller.getState().error).toContain('尚未提交');
});
