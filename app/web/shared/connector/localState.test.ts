import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setConnectorBaseUrl, setConnectorToken } from './connectorRequest.ts';
import { type LocalConnectorSnapshot, subscribeLocalState } from './localState.ts';
import { refusal, serveConnector, serveEvents } from './testConnector.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the stream comes back after ever longer pauses, and after short ones again once it has told something', async () => {
  const streams = serveEvents();
  const onLost = vi.fn();
  const stop = subscribeLocalState('7', () => undefined, onLost);
  const pauseAfterFailure = async () => {
    const [count, start] = [streams.length, Date.now()];
    streams.at(-1)?.fail();
    while (streams.length === count) await vi.advanceTimersToNextTimerAsync();
    return Date.now() - start;
  };
  await vi.advanceTimersByTimeAsync(0);
  const pauses = [];
  for (let failures = 0; failures < 7; failures += 1) pauses.push(await pauseAfterFailure());
  expect(pauses).toEqual([1500, 2250, 3375, 5063, 7595, 10_000, 10_000]);

  streams.at(-1)?.sendState('{broken');
  expect(await pauseAfterFailure()).toBe(1500);
  expect([onLost.mock.calls.length, streams.filter(({ isOpen }) => isOpen).length]).toEqual([8, 1]);

  streams.at(-1)?.fail();
  stop();
  await vi.advanceTimersByTimeAsync(20_000);
  expect([streams.length, streams.some(({ isOpen }) => isOpen)]).toEqual([9, false]);
});

test('a stream that never opens is given up, for the connector may be elsewhere by now', async () => {
  const streams = serveEvents();
  const getConnectorInfo = vi.fn().mockResolvedValueOnce({ ok: false }).mockResolvedValue({ ok: true, baseUrl: 'http://127.0.0.1:6001' });
  vi.stubGlobal('telvaroDesktop', { getConnectorInfo });
  const stop = subscribeLocalState('7', () => undefined, vi.fn());
  await vi.advanceTimersByTimeAsync(12_000);
  expect(streams.map(({ url, isOpen }) => [new URL(url).port, isOpen])).toEqual([
    ['5188', false],
    ['6001', true],
  ]);
  streams[1]?.sendState({});
  await vi.advanceTimersByTimeAsync(60_000);
  expect(streams).toHaveLength(2);
  stop();
  setConnectorBaseUrl('http://127.0.0.1:5188');
});

test('a ticket takes the place of the token, and the state is read with exact ids', async () => {
  const streams = serveEvents();
  const snapshots: LocalConnectorSnapshot[] = [];
  const open = async () => {
    const stop = subscribeLocalState('7', (snapshot) => snapshots.push(snapshot), vi.fn());
    await vi.advanceTimersByTimeAsync(0);
    return { stream: streams.at(-1), stop };
  };
  expect((await open()).stream?.url).toBe('http://127.0.0.1:5188/local/events?userId=7');
  setConnectorToken('secret');
  serveConnector({ '/local/events-ticket': [refusal({}), { ticket: 'a&b' }] });
  expect((await open()).stream?.url).toMatch(/\?userId=7$/);
  const { stream } = await open();
  expect(stream?.url).toMatch(/\?userId=7&ticket=a%26b$/);

  stream?.sendState('{"userId":7,"localSessions":[{"agentId":9007199254740993,"status":"running","activeRunId":"r1"}]}');
  expect(snapshots).toMatchObject([
    {
      userId: '7',
      localSessions: [{ agentId: '9007199254740993', activeRun: { runId: 'r1', stage: '正在本机处理…' } }],
      hostedSessions: [],
    },
  ]);
});
