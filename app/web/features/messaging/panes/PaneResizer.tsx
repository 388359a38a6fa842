/*
 * Turns pointer and key input on a separator into sizes for its pane, while the parent holds the
 * actual size and passes it back in. A drag runs through begin, move and end, sharing one ref that
 * exists only while the drag lasts. Moves report through onResize, and a wanted end reports once
 * through onSettle. Keys skip the drag and settle with each press.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { clamp } from './paneSizes.ts';

interface PaneResizerProps {
  readonly name: string;
  readonly hint: string;
  /** `vertical` for a line between columns. */
  readonly orientation: 'vertical' | 'horizontal';
  readonly className?: string;
  /** In pixels. */
  readonly size: number;
  readonly min: number;
  readonly max: number;
  /** Which way the pane grows: 1 to the right or down, -1 to the left or up. */
  readonly grows: 1 | -1;
  readonly track: string;
  /**
   * Also called with the starting size when a drag is cancelled, so it should not store anything.
   */
  readonly onResize: (size: number) => void;
  /** The last size is the one that the user wants. */
  readonly onSettle: (size: number) => void;
  readonly onReset: () => void;
  readonly onDragging: (isDragging: boolean) => void;
}

const step = 16;

/** The line between two panes, by which one of them is made larger or smaller. */
export function PaneResizer({
  name,
  hint,
  orientation,
  className = '',
  grows,
  onResize,
  onSettle,
  onReset,
  onDragging,
  track,
  ...pane
}: PaneResizerProps) {
  const translate = useTranslate();
  // The starting size is kept because pane.size changes with each move; `now` is what end settles
  // on.
  const drag = useRef<{ readonly from: number; readonly size: number; now: number }>(undefined);
  const isColumn = orientation === 'vertical';
  const positionOf = (event: PointerEvent) => (isColumn ? event.clientX : event.clientY);

  function begin(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { from: positionOf(event), size: pane.size, now: pane.size };
    onDragging(true);
  }

  function move(event: PointerEvent) {
    if (!drag.current) return;
    // Measured from the start of the drag, not from the last move, so a pointer that overshot a
    // limit must come back to it before the pane moves again. With grows -1, a move from 900 to
    // 850 adds 50.
    drag.current.now = clamp(drag.current.size + (positionOf(event) - drag.current.from) * grows, pane);
    onResize(drag.current.now);
  }

  function end(isWanted: boolean) {
    const ended = drag.current;
    if (!ended) return;
    // Cleared first, because letting go fires both pointerup and lostpointercapture; the second
    // call then finds no drag. It also makes moves after Escape count for nothing.
    drag.current = undefined;
    onDragging(false);
    // A press without a move settles nothing, so the two clicks of a double click leave only the
    // reset.
    if (!isWanted) onResize(ended.size);
    else if (ended.now !== ended.size) onSettle(ended.now);
  }

  function press(event: KeyboardEvent) {
    if (event.key === 'Escape' && drag.current) {
      // Escape is kept from handlers further up only while it cancels a drag.
      event.stopPropagation();
      return end(false);
    }
    const [less, more] = isColumn ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
    // Arrows move the line, not the size: with grows -1, ArrowLeft takes 238 to 238 + 16 = 254.
    const sizes: Readonly<Record<string, number | undefined>> = {
      [less]: pane.size - step * grows,
      [more]: pane.size + step * grows,
      Home: pane.min,
      End: pane.max,
    };
    const size = sizes[event.key];
    // Other keys, such as Tab, keep their usual effect.
    if (size === undefined) return;
    event.preventDefault();
    onSettle(clamp(size, pane));
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a line that can be moved is no thematic break.
    <div
      className={`tv-resizer ${className}`}
      role="separator"
      tabIndex={0}
      aria-orientation={orientation}
      aria-label={translate(name)}
      title={`${translate(name)}${translate('：')}${translate(hint)}`}
      aria-valuemin={Math.round(pane.min)}
      aria-valuemax={Math.round(pane.max)}
      aria-valuenow={Math.round(pane.size)}
      aria-valuetext={`${Math.round(pane.size)}${translate('像素')}`}
      data-track={track}
      onPointerDown={begin}
      onPointerMove={move}
      onPointerUp={() => end(true)}
      onLostPointerCapture={() => end(true)}
      onPointerCancel={() => end(false)}
      onKeyDown={press}
      onDoubleClick={onReset}
    />
  );
}
