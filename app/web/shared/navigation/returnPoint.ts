import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** A page to which its user may come back as they left it. */
export interface ReturnPoint {
  readonly address: string;
  /** The key of its place in the window's history. */
  readonly place: string;
}

const points = new Map<string, ReturnPoint>();
const keyOf = (path: string) => `${currentUserId()}:${path}`;

export const keepReturnPoint = (path: string, point: ReturnPoint): void => void points.set(keyOf(path), point);

/** To be given as the state of a link that leads back to the path. */
export const returnPointOf = (path: string): ReturnPoint | undefined => points.get(keyOf(path));
