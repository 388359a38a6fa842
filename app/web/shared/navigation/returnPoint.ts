import { useEffect, useMemo } from 'react';
import { useLocation } from 'react-router';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** A page to which the user can return and find it as they left it. */
export interface ReturnPoint {
  readonly address: string;
  /** The key of its entry in the window's history. */
  readonly place: string;
  /** The page from which the user had come there. The next step back leads to it. */
  readonly openedFrom?: ReturnPoint;
}

const pointAt = (path: string) => storedRecord('session', `telvaro-return-v1:${currentUserId()}:${path}`, toPoint);

export const keepReturnPoint = (path: string, point: ReturnPoint): void => void pointAt(path).write(point);

/** The `state` for a link that leads back to the path. */
export const returnPointOf = (path: string): ReturnPoint | undefined => pointAt(path).read();

/** The page that is shown now. */
export function useReturnPoint(): ReturnPoint {
  const { pathname, search, key, state } = useLocation();
  return useMemo(() => ({ address: pathname + search, place: key, openedFrom: openerOf(state) }), [pathname, search, key, state]);
}

/** Makes links back to `path` lead to this page as it is now, with its view and whatever else its address says. */
export function useKeptReturnPoint(path: string): void {
  const here = useReturnPoint();
  useEffect(() => keepReturnPoint(path, here), [path, here]);
}

/**
 * The `state` for a link to a page of another section, as from a post to a task: the way back from there then leads to the post and not to
 * the task market. Give an `address` if it names the place better than the page's own.
 */
export function useOpenerState(address?: string) {
  const { address: here, place } = useReturnPoint();
  return { openedFrom: { address: address ?? here, place } };
}

/** The page whose link has led here, by the `state` of that link. */
export const openerOf = (state: unknown): ReturnPoint | undefined => toPoint(recordOrEmpty(state).openedFrom);

function toPoint(value: unknown): ReturnPoint | undefined {
  const row = recordOrEmpty(value);
  const [address, place] = [pickText(row, 'address'), pickText(row, 'place')];
  return address && place ? { address, place, openedFrom: openerOf(row) } : undefined;
}
