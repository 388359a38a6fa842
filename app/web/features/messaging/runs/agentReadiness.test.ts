/*
 * Runs ensureAgentReady with replaceable steps and checks their order: read the agent, enable it
 * if needed, connect it if it is away, and check again. Failures have to reach the user as a
 * reason with advice.
 */
import { expect, test, vi } from 'vitest';
import { ensureAgentReady } from './agentReadiness.ts';
import type { PrivateAgent } from './privateRuns.ts';

const agent: PrivateAgent = { id: '5', displayName: '小助手', agentStatus: 1 };
/**
 * Shaped like the error of a signal that timed out. It is known by its name, and its English
 * message must not reach the user.
 */
const late = Object.assign(new Error('signal timed out'), { name: 'TimeoutError' });

/**
 * The steps for one run: found is laid over the agent that is read, and connected lists the
 * answers to the connection checks in order.
 */
function prepare(found: Partial<PrivateAgent>, connected: readonly boolean[] = [true]) {
  const answers = [...connected];
  const steps = {
    getAgent: vi.fn(async () => ({ ...agent, ...found })),
    enable: vi.fn(async () => undefined),
    // Once the list is used up, the agent counts as away.
    isLocallyConnected: async () => answers.shift() ?? false,
    connect: vi.fn(async () => undefined),
    stage: vi.fn(),
    assertCurrent: vi.fn(),
  };
  return { steps, stages: () => steps.stage.mock.calls.flat() };
}

test('an agent that is disabled and away is enabled and connected', async () => {
  // Away at the first check and there at the one after connecting, so all three stages are
  // reported.
  const { steps, stages } = prepare({ agentStatus: 2 }, [false, true]);
  expect(await ensureAgentReady('5', steps)).toMatchObject({ id: '5', agentStatus: 1 });
  expect(stages()).toEqual(['正在检查智能体配置…', '正在自动启用智能体…', '正在连接本机智能体…']);
});

test.each([
  [{ id: '6' }, /^智能体配置不匹配/],
  [{ agentStatus: 3 }, /^该智能体已被平台停用/],
  [{ executionType: 'coze' }, /^该智能体使用外部服务/],
])('an agent that reads as %j is left as it is', async (found, text) => {
  const { steps } = prepare(found);
  await expect(ensureAgentReady('5', steps)).rejects.toThrow(text);
  // Refused before a step that changes something, so neither enabling nor connecting was tried.
  expect([steps.enable.mock.calls, steps.connect.mock.calls]).toEqual([[], []]);
});

test.each([
  ['getAgent', new Error('网络连接失败'), /^网络连接失败。无法读取智能体状态.* 原指令已保留，处理后可再次发送。$/],
  ['enable', new Error('没有权限。'), /^没有权限。自动启用失败/],
  ['connect', late, /^连接检查已超时或取消。自动连接未完成/],
  ['connect', undefined, /^本机连接器尚未确认该智能体上线/],
] as const)('when %s ends with %s the user reads why and what to do', async (step, failure, text) => {
  // Disabled and away at both checks, so the run gets as far as the step that is to fail. Where no
  // failure is given, connect succeeds and the second check still finds the agent away.
  const { steps } = prepare({ agentStatus: 0 }, [false, false]);
  if (failure) steps[step].mockRejectedValue(failure);
  await expect(ensureAgentReady('5', steps)).rejects.toThrow(text);
});

test('nothing more is done once the user has gone on', async () => {
  const { steps } = prepare({ agentStatus: 2 });
  // The caller's check throws once the user has moved on. The agent is disabled, so without that
  // check enable would have been called.
  steps.assertCurrent.mockImplementation(() => {
    throw new Error('已停止');
  });
  await expect(ensureAgentReady('5', steps)).rejects.toThrow('已停止');
  expect(steps.enable).not.toHaveBeenCalled();
});
