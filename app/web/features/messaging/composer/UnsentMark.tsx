import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { composerOf } from './composerController.ts';

/** Tells in the list of conversations that a message, a file or an instruction did not go out: its writer may have gone on to another one. */
export function UnsentMark({ conversationId }: { readonly conversationId: string }) {
  const translate = useTranslate();
  const { outgoing, sending, instructionFault, fileErrors } = useController(composerOf(conversationId));
  const isWaiting = outgoing.length > 0 && !sending;
  return (isWaiting || instructionFault || fileErrors.length > 0) && <em>{translate('[未发送]')}</em>;
}
