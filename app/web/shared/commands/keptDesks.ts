import { currentUserId } from '#web/shared/session/sessionStore.ts';

/**
 * One controller for each record and user, for as long as the window is open: a command whose answer was lost keeps its request id though
 * its dialog is closed or another conversation is read meanwhile.
 */
export function keptDesks<Desk>(create: (id: string) => Desk): (id?: string) => Desk {
  const desks = new Map<string, Desk>();
  return (id = '') => {
    const key = `${currentUserId()}:${id}`;
    const desk = desks.get(key) ?? create(id);
    desks.set(key, desk);
    return desk;
  };
}
