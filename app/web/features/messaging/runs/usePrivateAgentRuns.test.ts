import { act, renderHook, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { refusal, serveConnector, serveEvents } from '#web/shared/connector/testConnector.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { usePrivateAgentRuns } from './usePrivateAgentRuns.ts';

const agents = '/app-api/vizid/app/aiagent/agent';
const runs = '/app-api/vizid/app/aiagent/private-run/page';
const ok = (data: unknown) => ({ code: 0, data });

const signIn = (userId: string) => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });
afterEach(() => void vi.useRealTimers());

test('one can mention the agents that are at hand, and call the one that the page was opened for', async () => {
  signIn('21');
  const streams = serveEvents();
  serveConnector({
    [`${agents}/page`]: [
      ok({
        list: [
          { id: 5, agentStatus: 1 },
          { id: 6, agentStatus: 1 },
          { id: 7, agentStatus: 3, displayName: '小助手' },
        ],
      }),
    ],
    [`${agents}/8`]: [ok({ id: 8, agentStatus: 2 })],
    [`${agents}/9`]: [ok({ id: 9, agentStatus: 1, executionType: 'coze' })],
    [runs]: [ok([])],
  });
  const { result, rerender } = renderHook((props: [string, string, boolean]) => usePrivateAgentRuns(...props), {
    initialProps: ['3', '8', true],
  });
  await waitFor(() => expect(streams).toHaveLength(1));
  act(() => streams[0]?.sendState({ userId: '21', localSessions: [{ agentId: 6 }] }));
  await waitFor(() => expect(result.current.agentsLoaded).toBe(true));
  expect(result.current.agents.map(({ id }) => id)).toEqual(['5', '6', '8']);
  expect(result.current.mentionAgents.map(({ id }) => id)).toEqual(['6']);
  // What is written to one that is shut off is still meant for nobody else.
  expect(result.current.agentNames).toContain('小助手');

  rerender(['3', '9', false]);
  await waitFor(() => expect(result.current.error).toBe('无法读取指定的智能体，请确认配置可用且属于当前账号后重试'));
  expect(result.current.mentionAgents).toEqual([]);
});

test('runs are read often while an agent elsewhere works, and stay the same objects while nothing changes', async () => {
  vi.useFakeTimers();
  signIn('22');
  const run = { id: 90, traceId: 't1', status: 'running', executionMode: 'hosted' };
  const busy = refusal({ msg: '繁忙' }, 500);
  const calls = serveConnector({
    [runs]: [ok([run]), ok([run]), busy, ok([{ ...run, status: 'completed' }])],
    [`${agents}/page`]: [ok([])],
  });
  const { result, rerender } = renderHook((id: string) => usePrivateAgentRuns(id, '', false), { initialProps: '3' });
  const reads = () => calls.filter(({ path }) => path === runs).length;
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  await wait(0);
  const shown = result.current.runs;
  expect([reads(), shown.length]).toEqual([2, 1]);
  await wait(5_000);
  expect([reads(), result.current.error, result.current.runs === shown]).toEqual([3, '繁忙', true]);
  await wait(5_000);
  expect([result.current.error, result.current.runs[0]?.status]).toEqual(['', 'completed']);
  const after = reads();
  await wait(29_000);
  expect(reads()).toBe(after);

  rerender('-1000');
  await wait(60_000);
  expect([reads(), result.current.runs]).toEqual([after, []]);
});
