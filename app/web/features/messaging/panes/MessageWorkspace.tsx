/*
 * Lays out the panes from three inputs: the widths the user chose, the room measured in the DOM,
 * and the fixed limits. The choice is kept as it was made and fitted to the room again on each
 * render, so a pane squeezed by a small window gets its width back when the window grows. The
 * fitted sizes go to the stylesheet as custom properties and to the resizers as their current
 * values. A drag changes only the state; settling or resetting also writes to storage.
 */
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { PaneResizer } from './PaneResizer.tsx';
import { fitPaneWidths, type PaneWidths, paneLimits, storedPaneWidths } from './paneSizes.ts';

interface MessageWorkspaceProps {
  readonly detailsOpen: boolean;
  /** On narrow windows, whether the chat stands in the place of the list. */
  readonly mobileChat: boolean;
  readonly contacts?: boolean;
  readonly children: ReactNode;
}

const panes = {
  list: { name: '调整会话列表宽度', grows: 1, className: '' },
  details: { name: '调整会话详情宽度', grows: -1, className: 'is-details' },
} as const;

/** The list, the chat and its details side by side. The user decides how wide each is. */
export function MessageWorkspace({ detailsOpen, mobileChat, contacts = false, children }: MessageWorkspaceProps) {
  const box = useRef<HTMLDivElement>(null);
  const room = useRoom(box);
  const [chosen, choose] = useState(storedPaneWidths.read);
  const [isResizing, setResizing] = useState(false);

  // Details that are not docked take no width from the list and have no resizer.
  const docked = room.isWide && detailsOpen;
  const fitted = fitPaneWidths(chosen ?? room.defaults, { ...room, docked });
  // The other pane is taken at its fitted size, so changing one pane also fixes the other at the
  // width now on screen.
  const widthsWith = (pane: keyof PaneWidths, size: number) => ({ list: fitted.list.size, details: fitted.details.size, [pane]: size });

  function settle(pane: keyof PaneWidths, size: number) {
    const widths = widthsWith(pane, size);
    choose(widths);
    storedPaneWidths.write(widths);
  }

  const resizer = (pane: keyof PaneWidths) => (
    <PaneResizer
      {...panes[pane]}
      {...fitted[pane]}
      hint="拖动或方向键，双击恢复默认宽度"
      orientation="vertical"
      track={`features/messaging/MessageWorkspace.${pane}`}
      onResize={(size) => choose(widthsWith(pane, size))}
      onSettle={(size) => settle(pane, size)}
      onReset={() => settle(pane, room.defaults[pane])}
      onDragging={setResizing}
    />
  );

  const states = {
    'tv-contacts-workspace': contacts,
    'is-context-open': detailsOpen,
    'is-context-docked': docked,
    'is-mobile-chat': mobileChat,
    'tv-contact-detail-open': contacts && mobileChat,
    'is-pane-resizing': isResizing,
  };
  const widths = { '--pane-list-width': `${fitted.list.size}px`, '--pane-details-width': `${fitted.details.size}px` };
  return (
    <div
      ref={box}
      className={`message-workspace tv-resizable-workspace ${Object.entries(states)
        .filter(([, holds]) => holds)
        .map(([name]) => name)
        .join(' ')}`}
      style={widths as CSSProperties}
    >
      {children}
      {!room.isMobile && resizer('list')}
      {!room.isMobile && !contacts && docked && resizer('details')}
    </div>
  );
}

/** What the panes have to share now. */
function useRoom(box: { readonly current: HTMLElement | null }) {
  // There is no element during the first render, so the window's width and the fallback sizes
  // stand in until the layout effect measures the box, before the browser paints.
  const [room, setRoom] = useState(() => measure(null));
  useLayoutEffect(() => {
    const update = () => setRoom(measure(box.current));
    update();
    const observer = new ResizeObserver(update);
    if (box.current) observer.observe(box.current);
    // The window is watched as well as the box because isWide and isMobile depend on its width,
    // which can change while the box keeps its size.
    window.addEventListener('resize', update);
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', update);
    };
  }, [box]);
  return room;
}

function measure(box: HTMLElement | null) {
  const style = box && getComputedStyle(box);
  // Only the leading number is read, so the properties must be in pixels. A missing value, a word
  // such as `normal` and 0 itself all give `otherwise`.
  const pixels = (name: string, otherwise: number) => Number.parseFloat(style?.getPropertyValue(name) ?? '') || otherwise;
  const width = box?.clientWidth ?? window.innerWidth;
  const gap = pixels('column-gap', 0);
  const chatMin = pixels('--tv-chat-min-width', paneLimits.chat.min);
  // With a gap of 16 and a chat of 320, docking needs a box of at least 240 + 220 + 320 + 32 = 812
  // pixels.
  return {
    width,
    gap,
    chatMin,
    isWide: window.innerWidth > 1280 && width >= paneLimits.list.min + paneLimits.details.min + chatMin + 2 * gap,
    isMobile: window.innerWidth <= 760,
    defaults: { list: pixels('--list-width', 356), details: pixels('--details-width', 238) },
  };
}
