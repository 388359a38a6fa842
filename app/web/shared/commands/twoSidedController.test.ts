import { beforeEach, expect, test, vi } from 'vitest';
import { RequestError } from '#web/shared/api/requestError.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { createSharedRecord } from './sharedRecord.ts';
import { createTwoSidedController } from './twoSidedController.ts';

const lost = () => new RequestError('没有回应');
const refused = (code: number) => new RequestError('已变化', { code, httpStatus: 200 });

function openController(
  options: {
    readonly keptAs?: string;
    readonly versions?: (data: { version: number }) => number;
    readonly endsWhenRefused?: boolean;
    readonly landed?: () => string;
  } = {},
  confirms = () => false,
) {
  const read = vi.fn(async () => ({ version: 1, isOpen: true }));
  const send = vi.fn(async (_note: string, _version: number, _requestId: string) => '已提交');
  const controller = createTwoSidedController({
    read,
    fallback: '未读到',
    draft: { note: '' },
    offers: ({ isOpen }) => isOpen,
    actions: {
      submit({ version }, { note }) {
        if (!note) throw new Error('请填写');
        return { content: note, send: (requestId) => send(note, version, requestId), clears: { note: '' }, confirms };
      },
    },
    explain: (failure) => (failure instanceof Error ? failure.message : ''),
    ...options,
  });
  return { controller, read, send };
}

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

test('the reading that began last is shown, and whoever waited for an earlier one gets it', async () => {
  const { controller, read } = openController();
  const newest = { version: 2, isOpen: true };
  read.mockImplementationOnce(async () => {
    await Promise.resolve();
    await controller.refresh();
    return { version: 1, isOpen: true };
  });
  read.mockResolvedValueOnce(newest);
  expect([await controller.refresh(), controller.getState().data]).toEqual([newest, newest]);
});

test('two quick presses send once, and a reading that fails afterwards does not make a success a failure', async () => {
  const { controller, read, send } = openController();
  await controller.refresh();
  expect([await controller.perform('submit'), controller.getState().error, controller.missing('submit')]).toEqual([
    false,
    '请填写',
    '请填写',
  ]);
  controller.edit({ note: '甲' });
  read.mockRejectedValueOnce(lost());
  expect(await Promise.all([controller.perform('submit'), controller.perform('submit')])).toEqual([true, false]);
  expect(send).toHaveBeenCalledTimes(1);
  expect(controller.getState()).toMatchObject({
    notice: '已提交',
    error: '',
    readError: '没有回应',
    data: { version: 1 },
    draft: { note: '' },
  });
});

test('the same decision is sent again word for word, another one under an id of its own', async () => {
  const { controller, send } = openController();
  await controller.refresh();
  for (const note of ['甲', '甲', '乙', '甲']) {
    controller.edit({ note });
    send.mockRejectedValueOnce(lost());
    expect(await controller.perform('submit')).toBe(false);
  }
  const ids = send.mock.calls.map(([, , requestId]) => requestId);
  expect([ids[0] === ids[1], new Set(ids).size, controller.getState().draft.note]).toEqual([true, 3, '甲']);
});

test.each([
  ['refused', refused(409), false, { error: '已变化', notice: '', draft: { note: '甲' } }],
  ['lost', lost(), true, { error: '', notice: '原动作已不再开放', draft: { note: '' } }],
  ['lost, though the other side has done something else', lost(), false, { error: expect.stringContaining('不能'), draft: { note: '甲' } }],
])('after a sending that was %s, an action that is not offered any more', async (_name, failure, isDone, expected) => {
  const { controller, read, send } = openController({ landed: () => '原动作已不再开放' }, () => isDone);
  await controller.refresh();
  controller.edit({ note: '甲' });
  send.mockRejectedValueOnce(failure);
  read.mockResolvedValue({ version: 2, isOpen: false });
  await controller.perform('submit');
  expect(controller.getState()).toMatchObject(expected);
});

test('nothing is sent for a newer record until the user has read it and looked through it', async () => {
  const { controller, read, send } = openController({ versions: ({ version }) => version });
  await controller.refresh();
  controller.edit({ note: '甲' });
  send.mockRejectedValueOnce(refused(409));
  read.mockRejectedValueOnce(lost()).mockResolvedValue({ version: 2, isOpen: true });
  await controller.perform('submit');
  expect([controller.getState(), await controller.perform('submit')]).toMatchObject([{ moved: 'unread', error: '已变化' }, false]);
  await controller.refresh();
  expect([controller.getState().moved, await controller.perform('submit')]).toEqual(['unseen', false]);
  controller.adopt();
  expect(await controller.perform('submit')).toBe(true);
  expect(send.mock.calls.map(([note, version]) => [note, version])).toEqual([
    ['甲', 1],
    ['甲', 2],
  ]);
  expect(new Set(send.mock.calls.map(([, , requestId]) => requestId)).size).toBe(2);
});

test('whoever was too late is shown at once what came before', async () => {
  const { controller, read, send } = openController({ versions: ({ version }) => version });
  await controller.refresh();
  controller.edit({ note: '甲' });
  send.mockRejectedValueOnce(refused(409));
  read.mockResolvedValue({ version: 2, isOpen: true });
  await controller.perform('submit');
  expect(controller.getState()).toMatchObject({ data: { version: 2 }, moved: 'unseen', error: '已变化', draft: { note: '甲' } });
});

test('a version that moves by itself makes no second command of a lost one, and no refused one is sent for ever', async () => {
  const { controller, read, send } = openController({ endsWhenRefused: true });
  await controller.refresh();
  controller.edit({ note: '甲' });
  for (const failure of [lost(), refused(409)]) {
    send.mockRejectedValueOnce(failure);
    await controller.perform('submit');
    read.mockResolvedValue({ version: 2, isOpen: true });
    await controller.refresh();
  }
  await controller.perform('submit');
  const [first, second, third] = send.mock.calls;
  expect([second, third]).toEqual([first, ['甲', 2, expect.not.stringMatching(`${first?.[2]}`)]]);
});

test('a lost command keeps its id though another one is done meanwhile', async () => {
  const { controller, send } = openController({ endsWhenRefused: true });
  await controller.refresh();
  for (const note of ['甲', '乙', '甲']) {
    controller.edit({ note });
    if (send.mock.calls.length === 0) send.mockRejectedValueOnce(lost());
    await controller.perform('submit');
  }
  const [first, other, again] = send.mock.calls;
  expect([again, other]).toEqual([first, ['乙', 1, expect.not.stringMatching(`${first?.[2]}`)]]);
});

test('that there are too many requests tells nothing of the lost one before', async () => {
  const { controller, send } = openController({ endsWhenRefused: true });
  await controller.refresh();
  controller.edit({ note: '甲' });
  for (const failure of [lost(), refused(429)]) {
    send.mockRejectedValueOnce(failure);
    await controller.perform('submit');
  }
  await controller.perform('submit');
  expect(new Set(send.mock.calls.map(([, , requestId]) => requestId)).size).toBe(1);
});

test('what is typed while a command runs stays, and another account sees nothing of it', async () => {
  const { controller, send } = openController();
  await controller.refresh();
  for (const userId of ['7', '8']) {
    controller.edit({ note: '甲' });
    send.mockImplementationOnce(async () => {
      controller.edit({ note: '甲乙' });
      saveSignInSession({ accessToken: 'a2', refreshToken: 'r2', userId });
      return `答 ${userId}`;
    });
    expect(await controller.perform('submit')).toBe(userId === '7');
    expect(controller.getState()).toMatchObject({ draft: { note: '甲乙' }, notice: userId === '7' ? '答 7' : '' });
  }
});

test('what one of several controllers has done is read for all, and a part that cannot be made out fails alone', async () => {
  const service = { version: 1, isSound: true };
  const shared = createSharedRecord({ read: async () => ({ ...service }), fallback: '未读到' });
  const raise = async () => {
    service.version += 1;
    return `第 ${service.version} 版`;
  };
  const open = (take: (record: typeof service) => number) =>
    createTwoSidedController({
      record: shared.part(take, '未读到'),
      draft: { note: '' },
      versions: (version) => version,
      offers: (_version, _name: 'submit') => true,
      actions: { submit: () => ({ content: '', send: raise }) },
      explain: String,
    });
  const one = open(({ version }) => version);
  const other = open(({ version, isSound }) => {
    if (!isSound) throw new Error('记录矛盾');
    return version;
  });
  await shared.refresh();
  other.edit({ note: '甲' });
  await one.perform('submit');
  expect([one.getState(), other.getState()]).toMatchObject([
    { data: 2, notice: '第 2 版', moved: undefined },
    { data: 2, moved: 'unseen', draft: { note: '甲' } },
  ]);
  service.isSound = false;
  await one.refresh();
  expect([one.getState(), other.getState()]).toMatchObject([
    { data: 2, readError: '' },
    { data: undefined, readError: '记录矛盾', draft: { note: '甲' } },
  ]);
});

test('what was done though its answer was lost is not asked for again once the record shows it', async () => {
  const service = { version: 1, notes: [] as string[] };
  const controller = createTwoSidedController({
    read: async () => ({ ...service }),
    fallback: '未读到',
    draft: { note: '', other: '' },
    versions: ({ version }) => version,
    offers: (_data, _name: 'submit') => true,
    actions: {
      submit: (_data, { note }) => ({
        content: note,
        send: () => Promise.reject(lost()),
        clears: { note: '' },
        confirms: ({ notes }) => notes.includes(note),
        landed: '已在记录中',
      }),
    },
    explain: () => '没有回应',
  });
  await controller.refresh();
  controller.edit({ note: '甲', other: '乙' });
  await controller.perform('submit');
  await controller.refresh();
  expect(controller.getState()).toMatchObject({ error: '没有回应', draft: { note: '甲' } });
  Object.assign(service, { version: 2, notes: ['甲'] });
  await controller.refresh();
  expect(controller.getState()).toMatchObject({ error: '', notice: '已在记录中', moved: undefined, draft: { note: '', other: '乙' } });
  // If the record shows the write already when its answer is lost, it counts as done at once.
  controller.edit({ note: '丙' });
  service.notes.push('丙');
  expect(await controller.perform('submit')).toBe(true);
  expect(controller.getState()).toMatchObject({ error: '', draft: { note: '' } });
});

test('what was done though its answer was lost is at least said to be done', async () => {
  const { controller, send } = openController({}, () => true);
  await controller.refresh();
  controller.edit({ note: '甲' });
  send.mockRejectedValueOnce(lost());
  expect([await controller.perform('submit'), controller.getState()]).toMatchObject([
    true,
    { notice: '操作已完成', error: '', draft: { note: '' } },
  ]);
});

test('whoever has written nothing need not look through a newer record', async () => {
  const { controller, read, send } = openController({ versions: ({ version }) => version });
  await controller.refresh();
  read.mockResolvedValue({ version: 2, isOpen: true });
  await controller.refresh();
  expect(controller.getState().moved).toBeUndefined();
  controller.edit({ note: '甲' });
  expect(await controller.perform('submit')).toBe(true);
  expect(send.mock.calls[0]?.[1]).toBe(2);
});

test('what was said of a record goes when another version of it is read', async () => {
  const { controller, read } = openController({ versions: ({ version }) => version });
  await controller.refresh();
  controller.edit({ note: '甲' });
  read.mockResolvedValue({ version: 2, isOpen: true });
  await controller.perform('submit');
  await controller.refresh();
  expect(controller.getState().notice).toBe('已提交');
  read.mockResolvedValue({ version: 3, isOpen: true });
  await controller.refresh();
  expect(controller.getState().notice).toBe('');
});

test('what is written waits for its writer, until it is sent', async () => {
  const { controller } = openController({ keptAs: 'note' });
  controller.edit({ note: '甲' });
  saveSignInSession({ accessToken: 'a2', refreshToken: 'r2', userId: '8' });
  expect(openController({ keptAs: 'note' }).controller.getState().draft.note).toBe('');
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  const again = openController({ keptAs: 'note' }).controller;
  expect(again.getState().draft.note).toBe('甲');
  await again.refresh();
  expect(await again.perform('submit')).toBe(true);
  expect(openController({ keptAs: 'note' }).controller.getState().draft.note).toBe('');
});
