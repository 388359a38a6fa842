import { afterEach, expect, test, vi } from 'vitest';
import type { ConnectorInfo } from '#app/bridge.ts';
import { ConnectorUnreachableError, connectorRequest, resolveConnectorBaseUrl } from './connectorRequest.ts';
import { noConnection, refusal, serveConnector } from './testConnector.ts';

const hostAnswers = (info: Partial<ConnectorInfo> | Error) =>
  vi.stubGlobal('telvaroDesktop', { getConnectorInfo: async () => (info instanceof Error ? Promise.reject(info) : info) });

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('the host says where the connector is, but never leads away from this computer', async () => {
  const calls = serveConnector({ '/local/state': [{}] });
  const ask = async () => {
    await connectorRequest('/local/state', { traceId: 't1' });
    const { origin, headers } = calls.at(-1)!;
    return [origin, headers.get('X-Connector-Token'), headers.get('X-Trace-Id')];
  };
  expect(await ask()).toEqual(['http://127.0.0.1:5188', null, 't1']);

  hostAnswers({ ok: true, baseUrl: 'http://127.0.0.1:6001', authToken: ' secret ' });
  expect(await ask()).toEqual(['http://127.0.0.1:6001', 'secret', 't1']);
  await connectorRequest('/health', {});
  expect(calls.at(-1)?.headers.has('X-Connector-Token')).toBe(false);

  for (const baseUrl of ['http://[::1]:6002', 'https://127.0.0.1:6002', 'http://127.0.0.1:6002.evil.test', 'http://127.0.0.1:6002/x']) {
    hostAnswers({ ok: true, baseUrl });
    expect(await resolveConnectorBaseUrl()).toBe('http://127.0.0.1:6001');
  }
  hostAnswers(new Error('no answer'));
  expect(await ask()).toEqual(['http://127.0.0.1:6001', 'secret', 't1']);
});

test.each([
  ['a refusal with its reason', refusal({ error: '请先断开' }, 409), '请先断开'],
  ['a refusal without one', refusal({}), '断开失败'],
  ['a body that is no record', () => new Response('<html>'), '断开失败'],
  ['no connection', noConnection, new ConnectorUnreachableError().message],
])('%s is told in words that the user can read', async (_name, answer, message) => {
  serveConnector({ '/local/disconnect': [answer] });
  await expect(connectorRequest('/local/disconnect', { body: {}, fallback: '断开失败' })).rejects.toThrow(message);
});

test('a request ends at its limit, or with the reason of its caller', async () => {
  vi.useFakeTimers();
  serveConnector({ '/local/state': [() => new Promise(() => undefined)] });
  const late = expect(connectorRequest('/local/state', { limit: 4_000, fallback: '读取失败' })).rejects.toThrow('读取失败');
  await vi.advanceTimersByTimeAsync(4_000);
  await late;

  const caller = new AbortController();
  const stopped = expect(connectorRequest('/local/state', { limit: 4_000, signal: caller.signal })).rejects.toThrow('换了智能体');
  caller.abort(new Error('换了智能体'));
  await stopped;
  expect(vi.getTimerCount()).toBe(0);
});
