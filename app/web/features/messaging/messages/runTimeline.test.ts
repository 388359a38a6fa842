import { expect, test } from 'vitest';
import { toMessageSyncPage } from '#web/features/messaging/chatMessages.ts';
import { MessageList } from '#web/features/messaging/messageList.ts';
import { toPrivateRuns } from '#web/features/messaging/runs/privateRuns.ts';
import { mergeRunTimeline } from './runTimeline.ts';

const at = (minute: number) => `2026-03-01 10:${String(minute).padStart(2, '0')}:00`;
const said = toMessageSyncPage([1, 3, 5].map((minute) => ({ id: minute, seq: minute, createTime: at(minute) }))).messages;
const messages = MessageList.empty.exchange([], said);

const [early, between, same] = toPrivateRuns([
  { id: 'early', createTime: at(0), updateTime: at(2) },
  { id: 'between', createTime: at(3), updateTime: at(9) },
  { id: 'same', createTime: at(3), updateTime: at(1) },
]);
const live = { ...between!, id: 'live', liveRunId: 'r1', createTime: at(0) };

const order = (...[runs, isWhole = true]: [Parameters<typeof mergeRunTimeline>[1], boolean?]) =>
  mergeRunTimeline(messages, runs, isWhole).map((entry) => (entry.kind === 'public' ? entry.message.id : `${entry.run.id} ${entry.part}`));

test('each part of a run stands at its time, and what still goes on stands last', () => {
  expect(order([live, between!, same!, early!])).toEqual([
    'early instruction',
    '1',
    'early reply',
    '3',
    'between instruction',
    'same instruction',
    'same reply',
    '5',
    'between reply',
    'live instruction',
    'live reply',
  ]);
});

test('what belongs among older messages waits for them', () => {
  expect(order([early!, live], false)).toEqual(['1', 'early reply', '3', '5', 'live instruction', 'live reply']);
});
