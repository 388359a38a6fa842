import { translate } from '#web/shared/i18n/displayLanguage.ts';
import { showToast } from '#web/shared/telling/toasts.ts';
import type { ControllerFrame } from './controllerFrame.ts';

/** Told to a user who has left, where the page itself shows the success without a word. */
export const doneText = '操作已完成';

export type Tell = (text: string, isError: boolean) => void;

/**
 * Called when a command begins. Returns a function that tells how it has ended, in a toast, if the user has left the page by then. A user
 * who has stayed reads it on the page. `about`: what the command was for; by default the name of the page on which it began.
 */
export function tellLeavers({ isWatched }: Pick<ControllerFrame<unknown>, 'isWatched'>, about = document.title.split(' · ')[0]): Tell {
  return (text, isError) => {
    if (text && !isWatched()) showToast([about, translate(text)].filter(Boolean).join('：'), isError ? 'error' : 'success');
  };
}
