import { showToast } from '#web/shared/feedback/toasts.ts';
import { translate } from '#web/shared/i18n/displayLanguage.ts';
import { captureUser } from '#web/shared/session/sessionStore.ts';
import type { ControllerFrame } from './controllerFrame.ts';

/** Told to a user who has left, where the page itself shows the success without a word. */
export const doneText = '操作已完成';

export type Tell = (text: string, isError: boolean) => void;

/**
 * Called when a command begins. Returns a function that tells how it has ended, in a toast, if the user has left the page by then. A user
 * who has stayed reads it on the page, and another user who has signed in since is told nothing. `about`: what the command was for; by
 * default the name of the page on which it began.
 */
export function toastIfLeft(
  { hasSubscribers }: Pick<ControllerFrame<unknown>, 'hasSubscribers'>,
  about = document.title.split(' · ')[0],
): Tell {
  const isSameUser = captureUser();
  return (text, isError) => {
    if (text && !hasSubscribers() && isSameUser())
      showToast([about, translate(text)].filter(Boolean).join('：'), isError ? 'error' : 'success');
  };
}
