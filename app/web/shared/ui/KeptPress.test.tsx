import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { KeptPress } from './KeptPress.tsx';

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });

test('each press counts once, however soon the next one follows', () => {
  document.elementFromPoint = () => button('添加文件');
  const [openFiles, send] = [vi.fn(), vi.fn()];
  render(
    <>
      <KeptPress />
      <input type="file" aria-label="文件" onClick={openFiles} />
      <button type="button" onClick={() => screen.getByLabelText('文件').click()}>
        添加文件
      </button>
      <button type="button" onClick={send}>
        发送
      </button>
    </>,
  );
  for (const name of ['添加文件', '发送']) {
    for (const type of ['mouseDown', 'mouseUp', 'click'] as const) fireEvent[type](button(name), { detail: 1 });
  }
  expect([openFiles.mock.calls.length, send.mock.calls.length]).toEqual([1, 1]);
});

interface Meanwhile {
  readonly isLocked?: boolean;
  readonly isCovered?: boolean;
  /** Where the mouse is let go. */
  readonly clientY?: number;
}

test.each<[string, Meanwhile, number]>([
  ['is pressed', {}, 1],
  ['is not pressed once it is locked', { isLocked: true }, 0],
  ['is not pressed behind what has opened above it', { isCovered: true }, 0],
  ['is not pressed by whoever has moved off it', { clientY: 100 }, 0],
])('a button that moves between press and release %s', (_name, { isLocked = false, isCovered = false, clientY = 10 }, presses) => {
  const take = vi.fn();
  render(
    <main>
      <KeptPress />
      <button type="button" onClick={take}>
        领取
      </button>
    </main>,
  );
  const wanted = button('领取');
  document.elementFromPoint = () => (isCovered ? document.body : wanted);
  const place = vi.spyOn(wanted, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 80, 30));
  fireEvent.mouseDown(wanted, { clientY: 10, detail: 1 });
  place.mockReturnValue(new DOMRect(0, 40, 80, 30));
  wanted.disabled = isLocked;
  fireEvent.mouseUp(document.body, { clientY, detail: 1 });
  fireEvent.click(screen.getByRole('main'), { clientY, detail: 1 });
  expect(take).toHaveBeenCalledTimes(presses);
});
