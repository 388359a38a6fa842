import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { composerOf } from './composerController.ts';
import { useAttaching } from './useAttaching.ts';

const composer = composerOf('7');

function Conversation() {
  const { dropTarget } = useAttaching(composer, true, () => undefined);
  return (
    <section aria-label="会话" {...dropTarget}>
      <img src="blob:http://service.test/1" alt="" />
    </section>
  );
}

test.each([
  ['a file from the desktop', '', 1],
  ['a picture of another page', 'https://example.com/1.png', 1],
  ['a picture of the conversation itself', 'blob:http://service.test/1', 0],
])('%s that is dropped on the conversation', (_name, origin, count) => {
  const attach = vi.spyOn(composer, 'attach').mockResolvedValue([]);
  render(<Conversation />);
  const dataTransfer = { types: ['Files'], files: [new File(['x'], '1.png')], getData: () => origin };
  fireEvent.drop(screen.getByRole('region'), { dataTransfer });
  expect(attach).toHaveBeenCalledTimes(count);
});
