import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { useLocation } from 'react-router';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import type { ReturnPoint } from '#web/shared/navigation/returnPoint.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** How far down each page was read, by its reader and its place in the window's history. */
const kept = storedRecord('session', 'telvaro-read-to-v1', (value) => value as Readonly<Record<string, number>>);
const readTo = new Map(Object.entries(kept.read() ?? {}));
window.addEventListener('pagehide', () => kept.write(Object.fromEntries(readTo)));

const patienceMs = 10_000;

/** A page begins at its top, though the frame stays. Whoever comes back to one goes on where they left it. */
export function useKeptScroll(content: RefObject<HTMLElement | null>): () => void {
  const { pathname, key, state: returned } = useLocation();
  const pointAt = (place: string) => `${currentUserId()} ${place} ${pathname}`;
  const begin = useEffectEvent(() => {
    const page = content.current;
    const top = readTo.get(pointAt(key)) ?? readTo.get(pointAt((returned as ReturnPoint | null)?.place ?? key)) ?? 0;
    return page ? scrollOnceRead(page, top) : undefined;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page has its own beginning.
  useLayoutEffect(() => begin(), [pathname]);
  return () => readTo.set(pointAt(key), content.current?.scrollTop ?? 0);
}

/** What a page shows is still being read when it opens, so it grows for a while. Whoever does something meanwhile is left where they are. */
function scrollOnceRead(page: HTMLElement, top: number): () => void {
  const ended = new AbortController();
  const stop = () => ended.abort();
  const scroll = () => {
    page.scrollTo(0, top);
    if (page.scrollTop > top - 1) stop();
  };
  const growth = new MutationObserver(scroll);
  growth.observe(page, { childList: true, subtree: true });
  // It may have become shorter for good.
  const patience = setTimeout(stop, patienceMs);
  ended.signal.addEventListener('abort', () => {
    growth.disconnect();
    clearTimeout(patience);
  });
  for (const act of ['wheel', 'pointerdown', 'keydown']) window.addEventListener(act, stop, { signal: ended.signal });
  scroll();
  return stop;
}
