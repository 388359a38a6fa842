import { expect, test } from 'vitest';
import { serve } from '#web/testService.ts';
import { readPlanRunStream, streamPublishPlan } from './publishStreams.ts';

const frame = (event: string, data: unknown, end = '\n\n') => `event: ${event}\ndata: ${JSON.stringify(data)}${end}`;
const bodyOf = (text: string) => new Response(text).body ?? new ReadableStream();

async function read(text: string) {
  const progress: string[] = [];
  const outcome = await readPlanRunStream(bodyOf(text), (line) => progress.push(line)).catch(({ message }: Error) => message);
  return { outcome, progress };
}

test('the plan shows how it is written, by the one who writes it, until it is done', async () => {
  const frames = [
    frame('agent_started', { message: '开始整理' }),
    frame('delta', { agentId: 'reviewer', text: '旁白' }),
    frame('ping', {}),
    frame('delta', { agentId: 'planner_agent', text: '第一步' }),
    frame('run_done', { ok: true, message: '' }),
    frame('error', { message: '后来的' }),
  ];
  expect(await read(frames.join(''))).toEqual({ outcome: { ok: true, message: '' }, progress: ['开始整理', '第一步'] });
});

test.each([
  ['a refusal', frame('error', { message: '预算不足' }), { ok: false, message: '预算不足' }],
  ['a lost end', frame('run_done', { ok: true }, '\n'), '方案生成连接已结束，尚未收到完成回执。'],
  ['an end that says nothing', frame('run_done', { ok: 'true' }), '方案生成完成回执无效。'],
])('%s', async (_name, text, outcome) => {
  expect((await read(text)).outcome).toEqual(outcome);
});

test('a service that refuses at once is heard', async () => {
  const calls = serve(() => new Response('{"code":409,"msg":"方案正在生成"}', { headers: { 'Content-Type': 'application/json' } }));
  await expect(streamPublishPlan('5', () => undefined)).rejects.toThrow('方案正在生成');
  expect(calls[0]).toMatchObject({ method: 'POST', path: '/app-api/vizid/app/task/publish-flow/session/5/agent-run/stream' });
});
