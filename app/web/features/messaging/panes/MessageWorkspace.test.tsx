/*
 * Drives the workspace through its two separators and checks both the widths they report in
 * aria-valuenow and the widths kept in storage. The workspace is rendered anew before each test,
 * with the details open. A drag may change only what is shown until the pointer is let go, whereas
 * keys and a double click store their result at once.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { MessageWorkspace } from './MessageWorkspace.tsx';
import { storedPaneWidths } from './paneSizes.ts';

beforeEach(() => {
  // A drag begins with this call, before its start is recorded, so a throw here would leave
  // nothing to move.
  Element.prototype.setPointerCapture = () => undefined;
  // A box of 1200 in a window of 1440 is wide enough to dock the details, without which their
  // separator would be missing.
  vi.spyOn(Element.prototype, 'clientWidth', 'get').mockReturnValue(1_200);
  window.innerWidth = 1_440;
  render(
    <MessageWorkspace detailsOpen mobileChat={false}>
      <p>会话</p>
    </MessageWorkspace>,
  );
});

const line = (name: string) => screen.getByRole('separator', { name });
const list = () => line('调整会话列表宽度');
const details = () => line('调整会话详情宽度');
const widths = () => [list(), details()].map((pane) => Number(pane.getAttribute('aria-valuenow')));

test('a pane follows the pointer and is kept when it is let go', () => {
  expect(widths()).toEqual([356, 238]);
  fireEvent.pointerDown(list(), { clientX: 400 });
  fireEvent.pointerMove(list(), { clientX: 460 });
  expect([widths(), storedPaneWidths.read()]).toEqual([[416, 238], undefined]);
  fireEvent.pointerUp(list());
  fireEvent.pointerMove(list(), { clientX: 900 });
  expect(storedPaneWidths.read()).toEqual({ list: 416, details: 238 });

  // The details grow to the left: 50 pixels that way turn 238 into 288.
  fireEvent.pointerDown(details(), { clientX: 900 });
  fireEvent.pointerMove(details(), { clientX: 850 });
  expect(widths()).toEqual([416, 288]);
  fireEvent.keyDown(details(), { key: 'Escape' });
  expect([widths(), storedPaneWidths.read()]).toEqual([[416, 238], { list: 416, details: 238 }]);

  fireEvent.doubleClick(list());
  expect(storedPaneWidths.read()).toEqual({ list: 356, details: 238 });
});

test('a pane is moved by keys towards the side they point to', () => {
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowLeft']) fireEvent.keyDown(list(), { key });
  fireEvent.keyDown(details(), { key: 'ArrowLeft' });
  expect(widths()).toEqual([372, 254]);
  fireEvent.keyDown(list(), { key: 'Home' });
  // Beside a list of 240, 1200 - 320 - 240 = 640 pixels are left, so the limit of 480 decides.
  fireEvent.keyDown(details(), { key: 'End' });
  expect([widths(), storedPaneWidths.read()]).toEqual([[240, 480], { list: 240, details: 480 }]);
});
