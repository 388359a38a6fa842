import { expect, test, vi } from 'vitest';
import type { RealtimeSignal } from './frames.ts';
import { watchPublishSignals } from './publishSignals.ts';
import { subscribeRealtime } from './subscribeRealtime.ts';

vi.mock('./subscribeRealtime.ts', () => ({ subscribeRealtime: vi.fn() }));

test.each<[string, Partial<RealtimeSignal>, string[]]>([
  ['its session', { sessionId: '1' }, ['read']],
  ['its post, though in another session', { sessionId: '9', postId: '2' }, ['read']],
  ['a finished check', { type: 'publish.precheck_done', sessionId: '1' }, ['check']],
  ['its kind of business', { sessionId: '1', bizType: 'community' }, ['read']],
  ['another kind of business', { sessionId: '1', bizType: 'task' }, []],
  ['another session', { sessionId: '9' }, []],
  ['something that is not there yet', { taskId: '3' }, []],
  ['a step that the page does not follow', { type: 'publish.generation_stage', sessionId: '1' }, []],
  ['a message', { type: 'im.message', sessionId: '1' }, []],
])('a page hears of %s as it should', (_name, signal, expected) => {
  const acts: string[] = [];
  watchPublishSignals({
    shown: () => ({ sessionId: '1', postId: '2', taskId: undefined }),
    bizTypes: ['community'],
    on: { 'publish.turn_done': () => acts.push('read'), 'publish.precheck_done': () => acts.push('check') },
  });
  const [hear] = vi.mocked(subscribeRealtime).mock.lastCall!;
  hear({ type: 'publish.turn_done', conversationId: '1', ...signal });
  expect(acts).toEqual(expected);
});
