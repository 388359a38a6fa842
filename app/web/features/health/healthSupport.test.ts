import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { RequestError, staleSessionError } from '#web/shared/api/requestError.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { createHealthSlot, onHealthWriteEnd } from './healthSupport.ts';

const signIn = (userId: string) => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId });
beforeEach(() => {
  localStorage.clear();
  signIn('7');
});

const failed = '回执未确认';
const refused = new RequestError('设备不存在', { code: 404, httpStatus: 200 });
const lost = new RequestError('网络连接失败');
const consent = { kind: 'consent', id: '5' };
const succeed = async () => '操作已完成';
const fail = (failure: unknown) => async () => {
  throw failure;
};

/** The writes of a page that somebody looks at. */
function open(slot: Parameters<typeof createHealthSlot>[0] = 'device') {
  const writes = createHealthSlot(slot);
  onTestFinished(writes.subscribe(() => undefined));
  return writes;
}

test.each([
  ['a refusal', refused, true],
  ["one of the service's own reasons", new RequestError('最多添加 10 位', { code: 1_014_000_003, httpStatus: 200 }), true],
  ['a conflict', new RequestError('已被占用', { code: 409, httpStatus: 200 }), true],
  ["the client's own stale session", staleSessionError(), false],
  ['a failure of the service', new RequestError('服务异常', { code: 500, httpStatus: 500 }), false],
  ['a time-out of the service', new RequestError('超时', { code: 408, httpStatus: 408 }), false],
  ['a lost answer', lost, false],
])('after %s the next write may go out: %s', async (_name, failure, isOver) => {
  const writes = open();
  await writes.guardedSlotWrite(consent, fail(failure), failed);
  expect(writes.getState().held === undefined).toBe(isOver);
});

test('whatever became of a write, those who show its records read them again', async () => {
  const readAgain = vi.fn();
  onTestFinished(onHealthWriteEnd('plaza', readAgain));
  const writes = open('plaza');
  await writes.guardedSlotWrite(consent, fail(refused), failed);
  await writes.provenWrite(succeed, '');
  await writes.guardedSlotWrite(consent, fail(lost), failed);
  expect(readAgain).toHaveBeenCalledTimes(3);
});

test('an open write holds back every other one, after a restart too, but not those of another user', async () => {
  const writes = open();
  expect(await writes.guardedSlotWrite(consent, fail(refused), failed)).toBe(false);
  expect(writes.getState()).toMatchObject({ busy: false, held: undefined, error: '设备不存在' });
  await writes.guardedSlotWrite(consent, fail(lost), failed);
  expect(writes.getState()).toMatchObject({ busy: false, held: consent, error: '网络连接失败' });

  const restarted = open();
  const call = vi.fn(succeed);
  expect(await restarted.guardedSlotWrite(consent, call, failed)).toBe(false);
  expect([restarted.getState().held, call.mock.calls.length]).toMatchObject([consent, 0]);
  expect(open('contact').getState().held).toBeUndefined();
  signIn('8');
  expect(await open().guardedSlotWrite(consent, succeed, failed)).toBe(true);
});

test('an open write that is sent again as it was ends with its answer', async () => {
  const plaza = open('plaza');
  const body = { requestId: 'health-plaza-1', templateCode: 'walk' };
  await plaza.guardedSlotWrite(body, fail(lost), failed);
  expect(plaza.getState().held).toEqual(body);
  await plaza.provenWrite(async () => '已撤回', '');
  expect(plaza.getState()).toMatchObject({ held: body, notice: '已撤回' });
  expect(await plaza.guardedSlotWrite(body, async () => '第 3 条', failed)).toBe(true);
  expect(plaza.getState()).toMatchObject({ held: undefined, notice: '第 3 条', error: '' });
});

test('a publication is over once the service refuses to repeat it, which says nothing when it fails', async () => {
  const plaza = open('plaza');
  const body = { requestId: 'health-plaza-1', templateCode: 'walk' };
  const refusal = (code: number) => fail(new RequestError('未成功', { code, httpStatus: 200 }));
  for (const unclear of [fail(lost), refusal(500), refusal(429), refusal(461)]) {
    await plaza.guardedSlotWrite(body, unclear, failed);
    expect(plaza.getState().held).toEqual(body);
  }
  await plaza.guardedSlotWrite(body, refusal(422), failed);
  expect(plaza.getState()).toMatchObject({ held: undefined, error: '未成功' });
});

test('the user is asked only after the records were read, and then lets go of the open write', async () => {
  const writes = open();
  await writes.guardedSlotWrite(consent, fail(lost), failed);
  const confirm = vi.spyOn(businessDialog, 'confirm').mockResolvedValueOnce(false).mockResolvedValue(true);
  expect(await writes.acknowledgeSlot(async () => false, '请核对')).toBe(false);
  expect(confirm).not.toHaveBeenCalled();
  expect(await writes.acknowledgeSlot(async () => true, '请核对')).toBe(false);
  expect(writes.getState().held).toMatchObject(consent);
  const otherWindow = open();
  expect(await otherWindow.acknowledgeSlot(async () => true, '请核对')).toBe(true);
  expect(writes.getState()).toMatchObject({ held: undefined, error: '' });
  expect(await writes.guardedSlotWrite(consent, succeed, failed)).toBe(true);
});

test('a window leaves alone what another one has written down', async () => {
  const [mine, other] = [open(), open()];
  const key = 'telvaro-health-support:7:device';
  const theirs = { ...consent, requestId: 'theirs' };
  const beginElsewhere = async () => {
    localStorage.setItem(key, JSON.stringify(theirs));
    window.dispatchEvent(new StorageEvent('storage', { key }));
    return '操作已完成';
  };
  expect(await mine.guardedSlotWrite(consent, beginElsewhere, failed)).toBe(true);
  expect(JSON.parse(localStorage.getItem(key) ?? '')).toEqual(theirs);
  expect([mine.getState().held, other.getState().held]).toEqual([theirs, theirs]);
});

test('a page that was left and opened again during a write is free once the answer is there', async () => {
  const reopened: ReturnType<typeof open>[] = [];
  const call = async () => {
    reopened.push(open());
    expect(reopened[0]?.getState().held).toMatchObject(consent);
    return '操作已完成';
  };
  expect(await open().guardedSlotWrite(consent, call, failed)).toBe(true);
  expect(reopened[0]?.getState().held).toBeUndefined();
});

test('what cannot be written down is not sent, and the answer for another account changes nothing', async () => {
  const call = vi.fn(succeed);
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  const writes = open();
  await writes.guardedSlotWrite(consent, call, failed);
  expect([call.mock.calls.length, writes.getState().busy]).toEqual([0, false]);
  expect(writes.getState().error).toContain('尚未提交');
  setItem.mockRestore();

  const signInElsewhere = async () => {
    signIn('8');
    return '操作已完成';
  };
  await writes.guardedSlotWrite(consent, signInElsewhere, failed);
  expect(writes.getState().notice).toBe('');
  signIn('7');
  expect(open().getState().held).toMatchObject(consent);
});
