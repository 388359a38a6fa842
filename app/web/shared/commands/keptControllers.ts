import { currentUserId } from '#web/shared/session/sessionStore.ts';

/**
 * One controller for each record and user, for as long as the window is open: a command whose answer was lost keeps its request id though
 * its dialog is closed or another conversation is read meanwhile. A controller that `isOver` is replaced when its page is opened again.
 */
export function keptControllers<Controller>(
  create: (id: string) => Controller,
  isOver: (controller: Controller) => boolean = () => false,
): (id?: string) => Controller {
  const controllers = new Map<string, Controller>();
  return (id = '') => {
    const key = `${currentUserId()}:${id}`;
    const known = controllers.get(key);
    const controller = known && !isOver(known) ? known : create(id);
    controllers.set(key, controller);
    return controller;
  };
}
