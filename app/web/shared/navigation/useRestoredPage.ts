import { useEffect, useEffectEvent, useState } from 'react';
import { useLocation } from 'react-router';
import { asRecord } from '#web/shared/api/answerReaders.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { onLeaving } from './onLeaving.ts';
import { keepReturnPoint, type ReturnPoint } from './returnPoint.ts';

/**
 * What the page noted by `takeNote` when the user left it, for example for a task. They find it again when they come back by the page's own
 * way back or the browser's, also after a reload. Another tab of the page begins without it.
 */
export function useRestoredPage<Note extends object>(takeNote: () => Note): Note | undefined {
  const { key, pathname, search, state: returned } = useLocation();
  const noteAt = (place: string) =>
    storedRecord(
      'session',
      `telvaro-left-v1:${currentUserId()}:${pathname}${search}:${place}`,
      (value) => asRecord(value) as Note | undefined,
    );
  const places = [key, (returned as ReturnPoint | null)?.place ?? key];
  const [note] = useState(() => places.map((place) => noteAt(place).read()).find(Boolean));
  const enter = useEffectEvent(() => {
    for (const place of places) noteAt(place).remove();
    keepReturnPoint(pathname, { address: pathname + search, place: key });
  });
  const leave = useEffectEvent((isReload: boolean) => {
    if (isReload || window.location.pathname !== pathname) noteAt(key).write(takeNote());
  });
  useEffect(() => {
    enter();
    return onLeaving((isReload) => leave(isReload));
  }, []);
  return note;
}

/** What the user has chosen to see of a page, such as its filters. It is still chosen when they come back. */
export function useRestoredView<View extends object>(initial: View): [view: View, change: (part: Partial<View>) => void] {
  const left = useRestoredPage((): View => view);
  const [view, setView] = useState(left ?? initial);
  return [view, (part) => setView((old) => ({ ...old, ...part }))];
}
