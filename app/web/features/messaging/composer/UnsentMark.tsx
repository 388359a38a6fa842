import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { composerOf } from './composer.ts';

/**
 * Tells in the list of conversations that a message, a file or an instruction did not go out, and sends messages when the network is back.
 * Its writer may have gone on to another conversation.
 */
export function UnsentMark({ conversationId }: { readonly conversationId: string }) {
  const translate = useTranslate();
  const composer = composerOf(conversationId);
  const { outgoing, sending, instructionFault, fileErrors } = useController(composer);
  const isWaiting = outgoing.length > 0 && !sending;
  useOnceOnline(isWaiting, composer.resend);
  return (isWaiting || instructionFault || fileErrors.length > 0) && <em>{translate('[未发送]')}</em>;
}
