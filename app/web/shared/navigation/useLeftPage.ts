import { useEffect, useEffectEvent, useState } from 'react';
import { useLocation } from 'react-router';
import { asRecord } from '#web/shared/api/answerReaders.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { onLeaving } from './onLeaving.ts';
import { keepReturnPoint, type ReturnPoint } from './returnPoint.ts';

/**
 * What a page noted when its user left it for another one, a task for example. They find it again by the page's own way back as by the
 * browser's, also after either page was reloaded. Another tab of the page begins anew all the same.
 */
export function useLeftPage<Note extends object>(takeNote: () => Note): Note | undefined {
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

/** What somebody has chosen to see of a page, such as its filters. They find it again with the page. */
export function useLeftView<View extends object>(initial: View): [view: View, change: (part: Partial<View>) => void] {
  const left = useLeftPage((): View => view);
  const [view, setView] = useState(left ?? initial);
  return [view, (part) => setView((old) => ({ ...old, ...part }))];
}
