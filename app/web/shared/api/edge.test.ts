import { expect, test } from 'vitest';
import { isSet, pickFlag, pickNumber, pickText, readList } from './answerReaders.ts';
import { pathPart } from './apiPath.ts';
import { readBusinessId } from './businessId.ts';
import { type EventFrame, readEventFrames } from './eventFrames.ts';

test.each([
  ['9223372036854775807', { id: '9223372036854775807' }],
  [42, { id: '42' }],
  [2 ** 53, { fault: 'inexact' }],
  ['9223372036854775808', { fault: 'range' }],
  ['10000000000000000000', { fault: 'range' }],
  ['007', { fault: 'malformed' }],
  [0, { fault: 'malformed' }],
  [null, { fault: 'malformed' }],
  [['5'], { fault: 'malformed' }],
])('the id %j', (value, expected) => {
  expect(readBusinessId(value)).toEqual(expected);
});

test('a path part stays one part', () => {
  expect(pathPart('a/b?c#d')).toBe('a%2Fb%3Fc%23d');
  for (const part of ['', '.', '..']) expect(() => pathPart(part)).toThrow();
});

test('rows are read whatever the service calls them', () => {
  expect([readList([1]), readList({ records: [2] }), readList({ list: null, rows: [3] }), readList(null)]).toEqual([[1], [2], [3], []]);
  const row = { name: '  ', title: ' 标题 ', count: '12', price: '', done: '1', open: false, odd: 'maybe' };
  expect([
    pickText(row, 'name', 'title'),
    pickNumber(row, 'price', 'count'),
    pickFlag(row, 'done'),
    pickFlag(row, 'open'),
    pickFlag(row, 'odd'),
  ]).toEqual(['标题', 12, true, false, undefined]);
  expect([isSet({ mine: false, self: 'true' }, 'mine', 'self'), isSet({ mine: 0 }, 'mine', 'self')]).toEqual([true, false]);
});

const streamOf = (text: string, size: number) => {
  const bytes = new TextEncoder().encode(text);
  let at = 0;
  let cancelled = false;
  const body = new ReadableStream<Uint8Array>({
    pull(controller) {
      if (at >= bytes.length) return controller.close();
      controller.enqueue(bytes.slice(at, at + size));
      at += size;
    },
    cancel() {
      cancelled = true;
    },
  });
  return { body, wasCancelled: () => cancelled };
};

test.each([1, 2, 7, 1000])('event frames come whole from chunks of %i bytes', async (size) => {
  const frames: EventFrame[] = [];
  const text = 'event: delta\r\ndata: 你好\r\ndata:世界\r\n\r\n: note\n\ndata: {"n":1}\n\nevent: done\ndata: 1\n\nevent: rest\ndata: 2';
  const collect = (frame: EventFrame) => void frames.push(frame);
  await readEventFrames(streamOf(text, size).body, collect);
  expect(frames).toEqual([
    { event: 'delta', data: '你好\n世界' },
    { event: 'done', data: '1' },
  ]);
  frames.length = 0;
  await readEventFrames(streamOf(text, size).body, collect, { unnamed: true, takeRest: true });
  expect(frames.map((frame) => frame.event)).toEqual(['delta', '', 'done', 'rest']);
});

test('a reader that has heard enough gives the stream back', async () => {
  const { body, wasCancelled } = streamOf('event: a\ndata: 1\n\nevent: b\ndata: 2\n\n', 20);
  const seen: string[] = [];
  await readEventFrames(body, ({ event }) => seen.push(event) === 1);
  expect([seen, wasCancelled()]).toEqual([['a'], true]);
  await expect(readEventFrames(streamOf('data: endless', 3).body, () => false, { maxBuffer: 5 })).rejects.toThrow();
});
