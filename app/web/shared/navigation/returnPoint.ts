import { useEffect, useMemo } from 'react';
import { useLocation } from 'react-router';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** A page to which its user may come back as they left it. */
export interface ReturnPoint {
  readonly address: string;
  /** The key of its place in the window's history. */
  readonly place: string;
  /** The page that had led there, so that the way back from there leads on to it. */
  readonly openedFrom?: ReturnPoint;
}

const pointAt = (path: string) => storedRecord('session', `telvaro-return-v1:${currentUserId()}:${path}`, toPoint);

export const keepReturnPoint = (path: string, point: ReturnPoint): void => void pointAt(path).write(point);

/** To be given as the state of a link that leads back to the path. */
export const returnPointOf = (path: string): ReturnPoint | undefined => pointAt(path).read();

/** The page that is shown now. */
export function useReturnPoint(): ReturnPoint {
  const { pathname, search, key, state } = useLocation();
  return useMemo(() => ({ address: pathname + search, place: key, openedFrom: openerOf(state) }), [pathname, search, key, state]);
}

/** Leads back to the page as it stands, with its view and whatever else its address says. */
export function useKeptReturnPoint(path: string): void {
  const here = useReturnPoint();
  useEffect(() => keepReturnPoint(path, here), [path, here]);
}

/**
 * To be given as the state of a link to a page that has its home elsewhere, as from a post to a task: the way back from there leads to
 * the post and not to the market. `address` tells the place better than that of the page does.
 */
export function useOpenerState(address?: string) {
  const { address: here, place } = useReturnPoint();
  return { openedFrom: { address: address ?? here, place } };
}

/** The page that has led to the one with this state, and wants its reader back. */
export const openerOf = (state: unknown): ReturnPoint | undefined => toPoint(recordOrEmpty(state).openedFrom);

function toPoint(value: unknown): ReturnPoint | undefined {
  const row = recordOrEmpty(value);
  const [address, place] = [pickText(row, 'address'), pickText(row, 'place')];
  return address && place ? { address, place, openedFrom: openerOf(row) } : undefined;
}
