import { cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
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

  dialog.close();
  fireEvent(dialog, new Event('close'));
  expect(dialog.open).toBe(true);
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
