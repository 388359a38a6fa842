import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { readTurnStream, runAssistantTurn, type TurnOutcome } from './assistantTurn.ts';
import { RequestError } from './requestError.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const event = (name: string, data: unknown) => `event: ${name}\ndata: ${typeof data === 'string' ? data : JSON.stringify(data)}\n\n`;
const serve = (answer: () => Response | Promise<Response>) => vi.stubGlobal('fetch', vi.fn(answer));
const serveStream = (...frames: string[]) =>
  serve(() => new Response(frames.join(''), { headers: { 'Content-Type': 'text/event-stream' } }));
const notPolled = () => expect.unreachable('the turn should not be read again');

describe('a turn that is followed', () => {
  test.each<[string, string, object]>([
    [
      'done, with its ids exact',
      event('turn_done', '{"activeBundle":\ndata: {"sessionId":1961000000000000001}}'),
      { status: 'completed', activeBundle: { sessionId: '1961000000000000001' } },
    ],
    ['overtaken', event('turn_done', { status: 'superseded' }), { status: 'superseded' }],
    ['cancelled', event('error', { kind: 'cancelled' }), { status: 'cancelled', errorMessage: '已停止当前生成。' }],
    ['too slow', event('error', { status: 'timeout' }), { status: 'timeout', errorMessage: '处理失败，请重试。' }],
    ['failed', event('error', { message: '余额不足' }), { status: 'failed', errorMessage: '余额不足' }],
  ])('is %s', async (_name, end, outcome) => {
    serveStream(event('ping', 'still here'), end, event('turn_done', {}));
    expect(await readTurnStream('/turn', notPolled)).toMatchObject(outcome);
  });

  test('tells its stages and its text', async () => {
    const told: string[] = [];
    serveStream(
      event('turn_stage', { message: '正在整理' }),
      event('turn_stage', {}),
      event('delta', { text: '第一行\n' }),
      event('delta', { text: '' }),
      event('turn_done', {}),
    );
    await readTurnStream('/turn', notPolled, { onStage: (text) => told.push(text), onDelta: (text) => told.push(text) });
    expect(told).toEqual(['正在整理', '第一行\n']);
  });

  test.each([
    ['refused', () => serve(() => new Response('{"code":500}', { status: 500 }))],
    ['cut off', () => serveStream(event('delta', { text: '一' }))],
    ['garbled', () => serveStream(event('turn_done', '{"status":'))],
  ])('is read again when its stream is %s', async (_name, lose) => {
    lose();
    const readTurn = vi.fn().mockResolvedValueOnce({ status: 'running' }).mockResolvedValue({ status: 'completed', readiness: {} });
    const outcome = readTurnStream('/turn', readTurn);
    await vi.advanceTimersByTimeAsync(600);
    expect([await outcome, readTurn.mock.calls.length]).toEqual([{ status: 'completed', readiness: {} }, 2]);
  });

  test('is read again when its stream falls silent', async () => {
    serve(() => new Response(new ReadableStream({ start: (stream) => stream.enqueue(new TextEncoder().encode(event('ping', ''))) })));
    const readTurn = vi.fn(async () => ({ status: 'completed' }));
    const outcome = readTurnStream('/turn', readTurn);
    await vi.advanceTimersByTimeAsync(44_000);
    expect(readTurn).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1_000);
    expect(await outcome).toEqual({ status: 'completed' });
  });

  test('is read again until the network is back', async () => {
    serve(() => Promise.reject(new TypeError('Failed to fetch')));
    const readTurn = vi
      .fn(async () => ({ status: 'completed' }))
      .mockRejectedValueOnce(new RequestError('网络连接失败，请检查网络后重试'))
      .mockRejectedValueOnce(new RequestError('服务维护中', { code: 503 }))
      .mockReturnValueOnce(new Promise(() => undefined));
    const outcome = readTurnStream('/turn', readTurn);
    await vi.advanceTimersByTimeAsync(10_000);
    expect([await outcome, readTurn.mock.calls.length]).toEqual([{ status: 'completed' }, 4]);
  });

  test.each([
    ['its reading is refused', () => Promise.reject(new RequestError('无权查看', { code: 403 })), '无权查看', 1],
    ['somebody else has signed in', async () => saveSignInSession({ accessToken: 'a', refreshToken: 'r' }), '账号会话已变化', 1],
    ['nobody could be reached for 20 seconds', () => Promise.reject(new RequestError('网络连接失败')), '网络连接失败', 35],
  ])('is left alone once %s', async (_name, answer, text, readings) => {
    serveStream();
    const readTurn = vi.fn(answer);
    const outcome = expect(readTurnStream('/turn', readTurn)).rejects.toThrow(text);
    await vi.advanceTimersByTimeAsync(21_000);
    await outcome;
    expect(readTurn.mock.calls.length).toBe(readings);
  });

  test('is given up while it still runs after 20 seconds', async () => {
    serveStream();
    const outcome = readTurnStream('/turn', async () => ({ status: 'running', at: Date.now() }));
    const start = Date.now();
    await vi.advanceTimersByTimeAsync(21_000);
    expect(await outcome).toEqual({ status: 'running', at: start + 20_400 });
  });

  test('ends with its signal, also while it is read again', async () => {
    const abort = new AbortController();
    serveStream();
    const outcome = expect(readTurnStream('/turn', async () => ({ status: 'running' }), { signal: abort.signal })).rejects.toMatchObject({
      name: 'AbortError',
      message: '已取消',
    });
    await vi.advanceTimersByTimeAsync(1_000);
    abort.abort();
    await vi.advanceTimersByTimeAsync(600);
    await outcome;
  });
});

describe('a turn of the assistant', () => {
  const notFound = new RequestError('没有找到', { code: 404, httpStatus: 404 });
  const done: TurnOutcome = { status: 'completed' };
  const untilAborted = (signal?: AbortSignal) =>
    new Promise<never>((_, fail) => signal?.addEventListener('abort', () => fail(new RequestError('请求已取消'))));

  test('is submitted and followed', async () => {
    const stream = vi.fn(async () => done);
    const turn = runAssistantTurn({ submit: async () => '12', stream, cancel: notPolled });
    expect(await turn.outcome).toBe(done);
    expect(stream).toHaveBeenCalledWith('12', expect.anything());
  });

  test('goes another way only when the service knows no turns', async () => {
    const withoutTurns = vi.fn(async () => done);
    const refused = runAssistantTurn({ submit: () => Promise.reject(notFound), stream: notPolled, cancel: notPolled, withoutTurns });
    expect(await refused.outcome).toBe(done);

    const lost = runAssistantTurn({ submit: async () => '12', stream: () => Promise.reject(notFound), cancel: notPolled, withoutTurns });
    await expect(lost.outcome).rejects.toBe(notFound);
    expect(withoutTurns).toHaveBeenCalledOnce();
  });

  test('has no outcome when the user stops it or leaves the page; only the stop ends it on the service', async () => {
    const cancel = vi.fn(() => Promise.reject(new Error('too late')));
    const page = new AbortController();
    const start = () =>
      runAssistantTurn({ submit: async () => '12', stream: (_id, { signal }) => untilAborted(signal), cancel, signal: page.signal });
    const stopped = start();
    const left = start();
    await vi.advanceTimersByTimeAsync(0);
    stopped.stop();
    expect(await stopped.outcome).toBeUndefined();
    page.abort();
    expect(await left.outcome).toBeUndefined();
    expect(cancel.mock.calls).toEqual([['12']]);
  });
});
