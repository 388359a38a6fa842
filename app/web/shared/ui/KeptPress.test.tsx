import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { KeptPress } from './KeptPress.tsx';

interface Meanwhile {
  readonly wasLocked?: boolean;
  readonly isLocked?: boolean;
  readonly isCovered?: boolean;
  /** Where the mouse is let go. */
  readonly clientY?: number;
}

test.each<[string, Meanwhile, string]>([
  ['is pressed once', {}, '付款'],
  ['is not pressed if it was locked before', { wasLocked: true }, '付款返回'],
  ['is not pressed if it is locked by then', { isLocked: true }, '付款返回'],
  ['is not pressed behind what has opened above it', { isCovered: true }, '付款返回'],
  ['is not pressed by whoever has moved off it', { clientY: 100 }, '付款返回'],
])(
  'a button that moves between press and release %s',
  (_name, { wasLocked = false, isLocked = false, isCovered = false, clientY = 10 }, heard) => {
    const { container } = render(
      <>
        <KeptPress />
        <button type="button">付款</button>
        <button type="button">返回</button>
      </>,
    );
    const clicked: (string | null)[] = [];
    container.addEventListener('click', ({ target }) => clicked.push((target as Element).textContent));
    const [pay, back] = screen.getAllByRole<HTMLButtonElement>('button') as [HTMLButtonElement, HTMLButtonElement];
    document.elementFromPoint = () => (isCovered ? document.body : pay);
    const place = vi.spyOn(pay, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 80, 30));
    pay.disabled = wasLocked;
    fireEvent.pointerDown(pay, { clientY: 10, buttons: 1 });
    place.mockReturnValue(new DOMRect(0, 40, 80, 30));
    pay.disabled = isLocked;
    fireEvent.mouseUp(back, { clientY, detail: 1 });
    // The browser sends its own click to the element around both places.
    fireEvent.click(container, { detail: 1 });
    expect(clicked).toEqual([heard]);

    // Clicks by a key and by the next press count.
    fireEvent.click(back, { detail: 0 });
    fireEvent.pointerDown(back, { buttons: 1 });
    fireEvent.mouseUp(back, { detail: 1 });
    fireEvent.click(back, { detail: 1 });
    expect(clicked).toEqual([heard, '返回', '返回']);
  },
);

test('a button is pressed though the picture under the mouse gives way to another one meanwhile', () => {
  const press = vi.fn();
  const buttonWith = (picture: string) => (
    <>
      <KeptPress />
      <button type="button" onClick={press}>
        <img key={picture} src={picture} alt={picture} />
      </button>
    </>
  );
  const { rerender } = render(buttonWith('正在读取'));
  document.elementFromPoint = () => screen.getByRole('button');
  fireEvent.pointerDown(screen.getByRole('img'), { buttons: 1 });
  rerender(buttonWith('封面'));
  fireEvent.mouseUp(screen.getByRole('img'), { detail: 1 });
  // The browser gives no click of its own.
  expect(press).toHaveBeenCalledOnce();
});
