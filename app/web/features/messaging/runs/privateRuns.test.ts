import { expect, test } from 'vitest';
import { isAgentOnline, isCallableAgent, sandboxModeOf } from './privateRuns.ts';

test.each([
  // agent, callable, online by the service, online by the connector
  [{ agentStatus: 1, localConnected: true }, true, true, false],
  [{ agentStatus: 1, id: '6' }, true, false, true],
  [{ agentStatus: 2, localConnected: true, id: '6' }, true, false, false],
  [{ agentStatus: 3, localConnected: true, id: '6' }, false, false, false],
  [{ agentStatus: 1, executionType: 'coze', localConnected: true, id: '6' }, false, false, false],
])('the agent %j', (facts, callable, byService, byConnector) => {
  const agent = { id: '5', ...facts };
  expect([isCallableAgent(agent), isAgentOnline(agent), isAgentOnline(agent, new Set(['6']))]).toEqual([callable, byService, byConnector]);
});

test('a run may do what was chosen for it, else what its agent may', () => {
  expect([sandboxModeOf('read-only', 'workspace-write'), sandboxModeOf('', 'workspace-write'), sandboxModeOf('', 'full')]).toEqual([
    'read-only',
    'workspace-write',
    undefined,
  ]);
});
