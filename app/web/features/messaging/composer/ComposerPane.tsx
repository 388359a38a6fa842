import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { PaneResizer } from '#web/features/messaging/panes/PaneResizer.tsx';
import { composerHeight, storedComposerHeight } from '#web/features/messaging/panes/paneSizes.ts';

/**
 * The composer below the messages. It holds the text area and the toolbar, and grows with the text as far as the style sheet
 * lets it, or is as high as the user wants it.
 */
export function ComposerPane({ children }: { readonly children: ReactNode }) {
  const pane = useRef<HTMLDivElement>(null);
  const room = useRoom(pane);
  const [chosen, choose] = useState(storedComposerHeight.read);
  const [isResizing, setResizing] = useState(false);
  const { height, ...limits } = composerHeight(chosen, room.overhead, room.available, room.textHeight);

  function settle(size: number) {
    choose(size);
    storedComposerHeight.write(size);
  }

  const size = chosen === undefined ? { minBlockSize: height } : { blockSize: height, maxBlockSize: 'none' };
  // Measured at its natural height: in a smaller one the parts overlap, and it would grow before the user's eyes.
  const style = room === noRoom ? undefined : size;
  return (
    <div ref={pane} className={`tv-composer-pane${isResizing ? ' is-resizing' : ''}`} style={style}>
      <PaneResizer
        name="调整消息输入区高度"
        hint="上下拖动调整输入区，双击恢复默认高度"
        orientation="horizontal"
        size={chosen === undefined ? room.height : height}
        {...limits}
        grows={-1}
        track="features/messaging/ComposerPane.resize"
        onResize={choose}
        onSettle={settle}
        onReset={() => {
          choose(undefined);
          storedComposerHeight.remove();
        }}
        onDragging={setResizing}
      />
      {children}
    </div>
  );
}

const noRoom = { height: 0, overhead: 0, available: 0, textHeight: 0 };

/** What the composer and the messages above it have to share. Tells their common parent how much stands below the messages. */
function useRoom(pane: { readonly current: HTMLElement | null }) {
  const [room, setRoom] = useState(noRoom);
  useLayoutEffect(() => {
    const composer = pane.current;
    const chat = composer?.parentElement;
    const messages = chat?.querySelector('.message-scroll');
    const text = composer?.querySelector('textarea');
    if (!composer || !chat || !messages || !text) return;

    function update() {
      if (!composer || !chat || !messages || !text) return;
      const measured = {
        height: composer.offsetHeight,
        overhead: composer.offsetHeight - text.offsetHeight,
        available: composer.offsetHeight + messages.clientHeight,
        textHeight: defaultHeight(text),
      };
      setRoom((known) => (isClose(known, measured) ? known : measured));
      const below = chat.getBoundingClientRect().bottom - messages.getBoundingClientRect().bottom;
      chat.style.setProperty('--tv-chat-bottom-reserve', `${below}px`);
    }
    update();
    const observer = new ResizeObserver(update);
    for (const element of [composer, chat, messages, ...composer.querySelectorAll('.composer-toolbar')]) observer.observe(element);
    return () => {
      observer.disconnect();
      chat.style.removeProperty('--tv-chat-bottom-reserve');
    };
  }, [pane]);
  return room;
}

const isClose = (one: typeof noRoom, other: typeof noRoom) =>
  Math.abs(one.height - other.height) < 0.5 &&
  Math.abs(one.overhead - other.overhead) < 0.5 &&
  Math.abs(one.available - other.available) < 0.5 &&
  Math.abs(one.textHeight - other.textHeight) < 0.5;

function defaultHeight(text: HTMLTextAreaElement): number {
  const { lineHeight, paddingTop, paddingBottom } = getComputedStyle(text);
  return (Number.parseFloat(lineHeight) || 22.4) * text.rows + Number.parseFloat(paddingTop) + Number.parseFloat(paddingBottom);
}
