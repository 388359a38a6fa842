import { fireEvent, render, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { onToast } from '#web/shared/feedback/toasts.ts';
import { PasteWatch } from './PasteWatch.tsx';

test.each([
  ['一二三', 0, undefined],
  ['一二三四', 0, '这里最多 5 字，粘贴的内容末尾有 1 字没有放入。'],
  ['一二三四', 2, undefined],
])('pasting "%s" over %i characters of a field with two of five says: %s', (text, selected, message) => {
  const told = vi.fn();
  onTestFinished(onToast(told));
  render(
    <>
      <PasteWatch />
      <textarea maxLength={5} defaultValue="已有" />
    </>,
  );
  const field = screen.getByRole<HTMLTextAreaElement>('textbox');
  field.setSelectionRange(0, selected);
  fireEvent.paste(field, { clipboardData: { getData: () => text } });
  expect(told.mock.calls[0]?.[0].message).toBe(message);
});
