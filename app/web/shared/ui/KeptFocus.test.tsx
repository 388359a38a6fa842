import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { KeptFocus } from './KeptFocus.tsx';

const nextFrame = () => new Promise(requestAnimationFrame);

test('what was locked gets the focus back, and nothing else does', async () => {
  render(
    <>
      <KeptFocus />
      <button type="button">提交</button>
      <button type="button">刷新</button>
    </>,
  );
  const [submit, refresh] = screen.getAllByRole<HTMLButtonElement>('button') as [HTMLButtonElement, HTMLButtonElement];
  const focusAfterLocking = async (button: HTMLButtonElement) => {
    submit.focus();
    button.disabled = true;
    await nextFrame();
    button.disabled = false;
    await nextFrame();
    submit.blur();
    await nextFrame();
    return document.activeElement;
  };
  expect(await focusAfterLocking(refresh)).toBe(document.body);
  expect(await focusAfterLocking(submit)).toBe(submit);
});
