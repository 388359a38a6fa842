import { cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { KeptFocus } from '#web/shared/ui/KeptFocus.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { ModalDialog } from './ModalDialog.tsx';

function open(options: { busy?: boolean; cancelOnBackdrop?: boolean } = {}) {
  const onCancel = vi.fn();
  render(
    <ModalDialog open label="协商退款" onCancel={onCancel} {...options}>
      <input type="file" aria-label="附件" />
    </ModalDialog>,
  );
  return { onCancel, dialog: screen.getByRole<HTMLDialogElement>('dialog', { name: '协商退款' }), field: screen.getByLabelText('附件') };
}

test('asks to be closed by Escape, but never closes itself', () => {
  const { onCancel, dialog, field } = open();
  fireEvent.keyDown(field, { key: 'Escape' });
  expect(onCancel).toHaveBeenCalledTimes(1);

  const request = createEvent('cancel', dialog, { cancelable: true });
  fireEvent(dialog, request);
  expect([onCancel.mock.calls.length, request.defaultPrevented]).toEqual([2, true]);

  // What was drawn above the dialog lies above it again.
  const popover = dialog.appendChild(document.createElement('div'));
  popover.setAttribute('popover', 'manual');
  const raise = vi.spyOn(popover, 'showPopover');
  dialog.close();
  fireEvent(dialog, new Event('close'));
  expect([dialog.open, raise.mock.calls.length]).toEqual([true, 1]);
});

test('stays deaf while busy', () => {
  const { onCancel, dialog, field } = open({ busy: true, cancelOnBackdrop: true });
  fireEvent.keyDown(field, { key: 'Escape' });
  fireEvent.mouseDown(dialog);
  fireEvent(dialog, new Event('cancel', { cancelable: true }));
  expect(onCancel).not.toHaveBeenCalled();
});

test('takes neither a cancelled file choice nor a composed text for a way out', () => {
  const { onCancel, field } = open();
  fireEvent(field, new Event('cancel', { bubbles: true }));
  fireEvent.keyDown(field, { key: 'Escape', isComposing: true });
  expect(onCancel).not.toHaveBeenCalled();
});

test('a press on the backdrop counts only where it is a way out', () => {
  const firm = open();
  fireEvent.mouseDown(firm.dialog);
  expect(firm.onCancel).not.toHaveBeenCalled();
  cleanup();

  const light = open({ cancelOnBackdrop: true });
  fireEvent.mouseDown(light.field);
  expect(light.onCancel).not.toHaveBeenCalled();
  fireEvent.mouseDown(light.dialog);
  expect(light.onCancel).toHaveBeenCalledOnce();
});

test('is neither closed nor answered by the second click of the double click that opened it', () => {
  const { onCancel, dialog, field } = open({ cancelOnBackdrop: true });
  const chosen = vi.fn();
  field.addEventListener('click', chosen);
  fireEvent.mouseDown(dialog, { detail: 2 });
  fireEvent.click(field, { detail: 2 });
  expect([onCancel, chosen].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
  fireEvent.mouseDown(dialog, { detail: 1 });
  expect(onCancel).toHaveBeenCalledOnce();
});

test('keeps Tab among its controls', () => {
  render(
    <ModalDialog open label="协商退款" onCancel={vi.fn()}>
      <h2 tabIndex={-1}>协商退款</h2>
      <button type="button">关闭</button>
      <input aria-label="金额" />
      <button type="button">提交</button>
      <button type="button" disabled>
        删除
      </button>
    </ModalDialog>,
  );
  const press = (from: HTMLElement, shiftKey: boolean) => {
    from.focus();
    const isLeftAlone = fireEvent.keyDown(from, { key: 'Tab', shiftKey });
    return isLeftAlone ? 'the browser goes on' : document.activeElement?.textContent;
  };
  const [first, last] = [screen.getByText('关闭'), screen.getByText('提交')];
  expect([
    press(last, false),
    press(first, true),
    press(screen.getByRole('heading'), true),
    press(first, false),
    press(last, true),
  ]).toEqual(['关闭', '提交', '提交', 'the browser goes on', 'the browser goes on']);
});

test.each([
  ['a text to write', <textarea key="1" aria-label="first" />, true, true],
  ['a choice to make', <select key="2" aria-label="first" />, true, true],
  [
    'a choice that is made',
    <select key="3" aria-label="first">
      <option>钱包</option>
    </select>,
    true,
    false,
  ],
  ['something to agree to', <input key="4" aria-label="first" type="checkbox" />, true, false],
  ['a text to write on a touch screen', <textarea key="5" aria-label="first" />, false, false],
])('whether a dialog begins with %s', (_what, first, hasMouse, isFocused) => {
  vi.stubGlobal('matchMedia', () => ({ matches: hasMouse }));
  onTestFinished(() => void vi.unstubAllGlobals());
  render(
    <ModalDialog open label="协商退款" onCancel={vi.fn()}>
      <button type="button">关闭</button>
      <div className="tv-dialog-body">
        <p>本单实付 ¥100</p>
        {first}
        <input aria-label="second" />
      </div>
    </ModalDialog>,
  );
  expect(document.activeElement === screen.getByLabelText('first')).toBe(isFocused);
});

test('gives the focus back to a button that was locked while it was open', async () => {
  const page = (isAsked: boolean) => (
    <>
      <KeptFocus />
      <h2>验收决定</h2>
      <button type="button" disabled={isAsked}>
        提交
      </button>
      <ModalDialog open={isAsked} label="确认" onCancel={vi.fn()}>
        <button type="button">取消</button>
      </ModalDialog>
    </>
  );
  const { rerender } = render(page(false));
  screen.getByText('提交').focus();
  rerender(page(true));
  screen.getByText('取消').focus();
  rerender(page(false));
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('提交'));
});

test('a question is told with what it asks, a form by its fields', () => {
  const ask = (field?: ReactNode) => {
    render(
      <ModalDialog open label="确认创建托管订单" onCancel={vi.fn()}>
        <div className="tv-dialog-body">
          <p>托管金额 ¥1,800</p>
          <p>此步骤不会扣款。</p>
          {field}
        </div>
      </ModalDialog>,
    );
    const texts = screen.getByRole('dialog').getAttribute('aria-describedby')?.split(' ') ?? [];
    const told = texts.map((id) => document.getElementById(id)?.textContent);
    cleanup();
    return told;
  };
  expect([ask(), ask(<input aria-label="金额" />)]).toEqual([['托管金额 ¥1,800', '此步骤不会扣款。'], []]);
});

test('what was read out before is not read again when it closes, and what changes is', async () => {
  const page = (isOpen: boolean, error: string) => (
    <>
      <p role="alert">{error}</p>
      <ModalDialog open={isOpen} label="确认" onCancel={vi.fn()}>
        <p role="alert">金额有误</p>
      </ModalDialog>
    </>
  );
  const { rerender } = render(page(false, '提交失败'));
  const alerts = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent);
  for (const isOpen of [true, false, true]) rerender(page(isOpen, '提交失败'));
  expect(alerts()).toEqual(['金额有误']);
  rerender(page(false, '提交失败'));
  expect([alerts(), screen.getByText('提交失败').ariaLive]).toEqual([[], 'off']);
  rerender(page(false, '仍未提交'));
  await vi.waitFor(() => expect(alerts()).toEqual(['仍未提交']));
  expect(screen.getByRole('alert').ariaLive).toBeNull();
});

test('what is said while it is open is brought into view, and so is a fault that it opens with', async () => {
  const shown: (string | null)[] = [];
  vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(async function show(this: Element) {
    shown.push(this.textContent);
  });
  const page = (...notices: readonly (readonly [tone: 'error' | 'info', text: string])[]) => (
    <ModalDialog open label="申请提现" onCancel={vi.fn()}>
      {notices.map(([tone, text]) => (
        <Notice key={tone} tone={tone} text={text} />
      ))}
      {notices.length === 0 && (
        <div>
          <p role="alert">网络中断</p>
        </div>
      )}
    </ModalDialog>
  );
  const { rerender } = render(page(['info', '次日到账'], ['error', '余额不足']));
  expect(shown).toEqual(['余额不足']);
  rerender(page(['info', '次日到账']));
  rerender(page(['info', '次日到账'], ['error', '结果未确认']));
  await vi.waitFor(() => expect(shown).toEqual(['余额不足', '结果未确认']));
  rerender(page());
  await vi.waitFor(() => expect(shown).toEqual(['余额不足', '结果未确认', '网络中断']));
});

test('leads at its end to what became of its command, and to its opener when there is nothing new', async () => {
  const page = (isAsked: boolean, outcome: string) => (
    <>
      <KeptFocus />
      <FocusedNotice tone="error" text={outcome} />
      <button type="button">提交审核</button>
      <ModalDialog open={isAsked} label="确认" onCancel={vi.fn()}>
        <button type="button">确认</button>
      </ModalDialog>
    </>
  );
  const { rerender } = render(page(false, ''));
  const ask = async (before: string, after: string, next: string) => {
    const opener = screen.getByText('提交审核');
    opener.focus();
    fireEvent.click(opener);
    rerender(page(true, before));
    screen.getByText('确认').focus();
    rerender(page(true, after));
    rerender(page(false, after));
    await vi.waitFor(() => expect(document.activeElement?.textContent).toBe(next));
  };
  await ask('', '至少添加一个任务节点', '至少添加一个任务节点');
  await ask('至少添加一个任务节点', '至少添加一个任务节点', '提交审核');
});
