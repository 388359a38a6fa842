import { expect, test } from 'vitest';
import { createSharedRead } from './sharedRead.ts';

test('who asks during a reading gets the next one, together with all others who ask', async () => {
  const ends: (() => void)[] = [];
  const read = createSharedRead(() => new Promise((end) => void ends.push(end)));
  const seen: string[] = [];
  const ask = (name: string) => read().then(() => seen.push(name));

  const asked = [ask('first'), ask('at once')];
  await Promise.resolve();
  asked.push(ask('later'), ask('much later'));
  ends[0]?.();
  await Promise.all(asked.slice(0, 2));
  expect([seen, ends.length]).toEqual([['first', 'at once'], 2]);
  ends[1]?.();
  await Promise.all(asked);
  expect([seen, ends.length]).toEqual([['first', 'at once', 'later', 'much later'], 2]);
});
