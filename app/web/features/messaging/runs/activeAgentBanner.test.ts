/*
 * Checks which of several busy agents the banner names, in falling order of precedence, and which
 * texts stand in when a name or a stage is unknown. The cases share conversation 8 and one known
 * agent, 5.
 */
import { expect, test } from 'vitest';
import type { LocalActiveRun } from '#web/shared/connector/localState.ts';
import { activeAgentBanner } from './activeAgentBanner.ts';
import { type PrivateRun, toPrivateRuns } from './privateRuns.ts';

const agent = { id: '5', displayName: '小助手', agentStatus: 1 };
const [row] = toPrivateRuns([{ id: 'live', agentId: '6', agentName: '表格整理', status: 'running', stageText: '正在读取' }]);
/**
 * A run of this window: agent 6, told apart from the connector's runs by its liveRunId.
 */
const live: PrivateRun = { ...row!, liveRunId: 'r6' };
/**
 * The stage is empty, so the banner has to fall back to 执行中.
 */
const active = (agentId: string, conversationId: string): [string, LocalActiveRun] => [
  agentId,
  { runId: `r${agentId}`, agentId, conversationId, stage: '', traceId: '' },
];

// Agent 5 works for conversation 9, so it counts when it is selected. Otherwise agent 7 wins
// through conversation 8, and without it the live row does. A completed row gives no banner.
test.each([
  [
    'the agent that is about to be called',
    agent,
    [active('5', '9'), active('7', '8')],
    [live],
    { runId: 'r5', displayName: '小助手', stage: '执行中' },
  ],
  ['what works for the conversation', undefined, [active('5', '9'), active('7', '8')], [live], { runId: 'r7', displayName: '智能体 #7' }],
  [
    'what this window runs',
    undefined,
    [active('5', '9')],
    [live],
    { agentId: '6', runId: 'r6', displayName: '表格整理', stage: '正在读取' },
  ],
  ['nothing', undefined, [active('5', '9')], [{ ...live, status: 'completed' }], undefined],
])('the banner tells of %s', (_name, selectedAgent, runs, rows, banner) => {
  const facts = { conversationId: '8', selectedAgent, agents: [agent], localSessions: [], activeRunsByAgent: new Map(runs), runs: rows };
  const told = activeAgentBanner(facts);
  if (banner) expect(told).toMatchObject(banner);
  else expect(told).toBeUndefined();
});
