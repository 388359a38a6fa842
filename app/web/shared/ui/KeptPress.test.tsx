import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { KeptPress } from './KeptPress.tsx';

const button = (name: string) => screen.getByRole('button', { name });

test('each press counts once, however soon the next one follows', async () => {
  document.elementFromPoint = () => button('添加文件');
  const pressed: string[] = [];
  const note = ({ currentTarget }: { readonly currentTarget: Element }) => pressed.push(currentTarget.id);
  render(
    <>
      <KeptPress />
      <input id="files" type="file" aria-label="文件" onClick={note} />
      <button
        id="add"
        type="button"
        onClick={(event) => {
          note(event);
          screen.getByLabelText('文件').click();
        }}
      >
        添加文件
      </button>
      <button id="send" type="button" onClick={note}>
        发送
      </button>
    </>,
  );
  // The first one is moved by the page, and the browser tells nobody of its click.
  fireEvent.mouseDown(button('添加文件'), { detail: 1 });
  fireEvent.mouseUp(button('添加文件'), { detail: 1 });
  for (const name of ['发送', '添加文件', '发送']) {
    for (const type of ['mouseDown', 'mouseUp', 'click'] as const) fireEvent[type](button(name), { detail: 1 });
  }
  await new Promise((resolve) => setTimeout(resolve));
  expect(pressed).toEqual(['add', 'files', 'send', 'add', 'files', 'send']);
});
