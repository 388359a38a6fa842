import { fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { CommandButton } from './CommandButton.tsx';
import { FocusedNotice } from './FocusedNotice.tsx';
import { KeptFocus } from './KeptFocus.tsx';
import { Notice } from './Notice.tsx';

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
  const focusAfterLocking = async (button: HTMLButtonElement, clicks = 0) => {
    submit.focus();
    button.disabled = true;
    await nextFrame();
    if (clicks > 0) fireEvent.mouseDown(refresh, { detail: clicks });
    button.disabled = false;
    await nextFrame();
    submit.blur();
    await nextFrame();
    return document.activeElement;
  };
  expect(await focusAfterLocking(refresh)).toBe(document.body);
  expect(await focusAfterLocking(submit)).toBe(submit);
  // A user who clicks elsewhere has moved on, but not by the second click of a double click.
  expect(await focusAfterLocking(submit, 1)).toBe(document.body);
  expect(await focusAfterLocking(submit, 2)).toBe(submit);
});

test('a button that has done its work and stays locked leaves the focus near, until it can be pressed again', async () => {
  render(
    <>
      <KeptFocus />
      <h2>评论</h2>
      <button type="button">提交评论</button>
    </>,
  );
  const submit = screen.getByRole<HTMLButtonElement>('button');
  const set = async (disabled: boolean, isBusy: boolean) => {
    submit.disabled = disabled;
    submit.setAttribute('aria-busy', String(isBusy));
    // jsdom leaves the focus on a disabled button.
    if (disabled && document.activeElement === submit) submit.blur();
    for (let frame = 0; frame < 3; frame += 1) await nextFrame();
    return document.activeElement?.textContent;
  };
  submit.focus();
  await set(true, true);
  expect(await set(true, false)).toBe('评论');
  expect(await set(false, false)).toBe('提交评论');
  // Another window has done the same meanwhile.
  expect(await set(true, false)).toBe('评论');
});

test('when what had the focus is gone, the focus goes to what takes its place, though that is still being read', async () => {
  const page = (shown: ReactNode) => (
    <>
      <KeptFocus />
      <main>{shown}</main>
    </>
  );
  const { rerender } = render(page(<button type="button">保存并重新送审</button>));
  screen.getByRole('button').focus();
  rerender(page(<p>正在读取…</p>));
  for (let frame = 0; frame < 3; frame += 1) await nextFrame();
  expect(document.activeElement).toBe(document.body);
  rerender(page(<h2>等待平台审核</h2>));
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByRole('heading')));
});

test('what has failed once more can be tried again at once', async () => {
  const page = (fault: string) => (
    <>
      <KeptFocus />
      <h2>我的预约</h2>
      <Notice tone="error" text={fault}>
        <CommandButton text="重新读取" track="reload" onPress={() => undefined} />
      </Notice>
    </>
  );
  const { rerender } = render(page('服务暂不可用'));
  screen.getByRole('button').focus();
  rerender(page(''));
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByRole('heading')));
  rerender(page('服务暂不可用'));
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByRole('button')));
});

test('what became of a command leads its user to it, unless they write elsewhere by then', () => {
  const page = (outcome: string) => (
    <>
      <KeptFocus />
      <button type="button">提交</button>
      <textarea />
      <FocusedNotice tone="success" text={outcome} />
    </>
  );
  const { rerender } = render(page(''));
  const [submit, field] = [screen.getByRole('button'), screen.getByRole('textbox')];
  fireEvent.click(submit);
  field.focus();
  fireEvent.input(field, { target: { value: '还有' } });
  rerender(page('已提交'));
  expect(document.activeElement).toBe(field);

  fireEvent.click(submit);
  rerender(page('又提交了一次'));
  expect(document.activeElement?.textContent).toBe('又提交了一次');
});

test('where one part of a page takes the place of another, the focus goes to what is there', async () => {
  render(
    <>
      <KeptFocus />
      <section>
        <h2>陈屿</h2>
        <button type="button">返回会话列表</button>
      </section>
      <section>
        <h2>会话</h2>
      </section>
    </>,
  );
  const [chat, back] = [screen.getByText('陈屿').parentElement, screen.getByRole('button')];
  back.focus();
  vi.spyOn(Element.prototype, 'checkVisibility').mockImplementation(function isShown(this: Element) {
    return !chat?.contains(this);
  });
  back.blur();
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('会话'));
});

test('in a talk that has moved on, the focus stays where it can be seen', async () => {
  const talk = (isConfirmed: boolean) => (
    <>
      <KeptFocus />
      <section className="message-scroll" aria-label="对话" tabIndex={-1}>
        <article>
          <h2>任务方案</h2>
          {!isConfirmed && <button type="button">确认这份方案</button>}
        </article>
        {isConfirmed && <p>这项任务怎样交付？</p>}
      </section>
    </>
  );
  const { rerender } = render(talk(false));
  screen.getByRole('button').focus();
  vi.spyOn(screen.getByRole('heading'), 'getBoundingClientRect').mockReturnValue(new DOMRect(0, -60, 100, 20));
  rerender(talk(true));
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByRole('region')));
});
