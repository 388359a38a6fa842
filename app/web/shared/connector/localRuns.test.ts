import { expect, test } from 'vitest';
import { type LocalRunRequest, startLocalRun } from './localRuns.ts';
import { refusal, serveConnector } from './testConnector.ts';

const run = { userId: '7', agentId: '9007199254740993', runId: 'r1', traceId: 't1' } as LocalRunRequest;
const frame = (event: string, data: object) => `event: ${event}\r\ndata: ${JSON.stringify(data)}\r\n\r\n`;

async function follow(answer: () => Response, caller = new AbortController()) {
  serveConnector({ '/local/runs': [answer] });
  const events: unknown[] = [];
  const note = (name: string) => (event: object) => void events.push([name, event]);
  const handlers = {
    onStarted: note('started'),
    onStage: note('stage'),
    onDelta: note('delta'),
    onCompleted: note('completed'),
    onFailed: note('failed'),
    onCancelled: note('cancelled'),
  };
  await startLocalRun(run, handlers, caller.signal);
  return events;
}

test('a run tells of its start, its stages, the reply so far and its end, though the last frame is not closed', async () => {
  const text = [
    frame('started', {}),
    frame('stage', { label: '正在读取指令…' }),
    frame('delta', { text: '好的\n' }),
    frame('delta', { append: ' 已完成' }),
    frame('delta', {}),
    'event: delta\ndata: {broken\n\n',
    frame('heartbeat', {}),
    frame('completed', { reply: '好的\n 已完成\n', artifacts: [{ name: '结果.md' }], traceId: 't2', durationMs: 42 }).trimEnd(),
  ].join('');
  expect(await follow(() => new Response(text))).toEqual([
    ['started', { traceId: 't1' }],
    ['stage', { label: '正在读取指令…' }],
    ['delta', { text: '好的\n' }],
    ['delta', { text: '好的\n 已完成' }],
    ['delta', { text: '好的\n 已完成' }],
    ['completed', { reply: '好的\n 已完成\n', artifacts: [{ name: '结果.md' }], traceId: 't2', durationMs: 42 }],
  ]);
});

test('a run whose stream ends too early has failed, unless its caller stopped it', async () => {
  const cut = () => new Response(frame('started', {}));
  expect((await follow(cut)).at(-1)).toMatchObject(['failed', { code: 'STREAM_INTERRUPTED', traceId: 't1' }]);

  const caller = new AbortController();
  const stopped = () => {
    queueMicrotask(() => caller.abort());
    return cut();
  };
  expect(await follow(stopped, caller)).not.toContainEqual(['failed', expect.anything()]);

  const broken = new ReadableStream({ pull: (stream) => stream.error(new TypeError('network error')) });
  await expect(follow(() => new Response(broken))).rejects.toThrow('本机执行连接意外中断，请重试。');
});

test('a refused run says what the agent is busy with', async () => {
  const activeRun = { runId: 'r0', agentId: '9007199254740993', stage: '正在处理' };
  const busy = refusal({ code: 'AGENT_BUSY', error: '正在处理另一项任务', activeRun }, 409);
  await expect(follow(busy)).rejects.toMatchObject({ message: '正在处理另一项任务', code: 'AGENT_BUSY', traceId: 't1', activeRun });
});
