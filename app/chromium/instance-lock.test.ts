import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { claimInstance } from './instance-lock.ts';

test('a second start hands its command line to the first', async () => {
  const folder = randomUUID();
  const heard = vi.fn(() => true);
  expect(await claimInstance(folder, [], heard)).toBe(true);
  expect(await claimInstance(folder, ['--flag', 'telvaro://open/tasks'], () => true)).toBe(false);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(['--flag', 'telvaro://open/tasks']));
  expect(await claimInstance(randomUUID(), [], () => true)).toBe(true);
});
