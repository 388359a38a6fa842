/*
 * Checks the pure size rules with plain numbers, apart from any component. Stored values are
 * written as raw JSON under the same keys that the readers use, so these strings must match those
 * in the module.
 */
import { expect, test } from 'vitest';
import { composerHeight, fitPaneWidths, storedComposerHeight, storedPaneWidths } from './paneSizes.ts';

// Numbers out of range are pulled to the nearest limit, but a width of the wrong type discards
// both.
test.each([
  [
    { list: 900, details: 100 },
    { list: 520, details: 220 },
  ],
  [{ list: '300', details: 250 }, undefined],
  [null, undefined],
])('the stored widths %j', (stored, widths) => {
  localStorage.setItem('telvaro-message-pane-widths-v1', JSON.stringify(stored));
  expect(storedPaneWidths.read()).toEqual(widths);
});

test.each([
  [800, 520],
  [0, undefined],
  [-5, undefined],
  [300, 300],
])('the stored composer height %j', (stored, height) => {
  localStorage.setItem('telvaro-message-composer-height-v1', JSON.stringify(stored));
  expect(storedComposerHeight.read()).toBe(height);
});

test('the composer leaves room for the messages and never shuts its own text out', () => {
  // 60.2 + 48 is rounded up to 109, and 60.2 + 67.2 to 128.
  expect(composerHeight(undefined, 60.2, 700, 67.2)).toEqual({ min: 109, max: 520, height: 128 });
  expect(composerHeight(400, 60, 500)).toEqual({ min: 108, max: 340, height: 340 });
  // A negative overhead counts as 0, and the minimum wins over the -60 pixels that are left.
  expect(composerHeight(400, -5, 100)).toEqual({ min: 48, max: 48, height: 48 });
});

// In the first case 900 - 320 - 32 = 548 pixels are available for 594. The missing 46 are 46/134
// of what both panes have above their minimums, so the list gives up 39.8 and the details 6.2.
test.each([
  [
    'too little beside docked details',
    { list: 356, details: 238 },
    { width: 900, gap: 16, chatMin: 320, docked: true },
    [316.2, 231.8],
    [316, 232],
  ],
  ['room for both', { list: 300, details: 400 }, { width: 1400, gap: 0, chatMin: 320, docked: true }, [300, 400], [520, 480]],
  ['no room at all', { list: 356, details: 238 }, { width: 500, gap: 0, chatMin: 320, docked: false }, [240, 238], [240, 220]],
])('the panes with %s', (_name, chosen, room, sizes, most) => {
  const { list, details } = fitPaneWidths(chosen, room);
  expect([list.size, details.size].map((size) => Math.round(size * 10) / 10)).toEqual(sizes);
  expect([list.max, details.max].map(Math.round)).toEqual(most);
});
