import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { composerOf } from './composer.ts';
import { saysSomething } from './draft.ts';

interface UnsentMarkProps {
  readonly conversationId: string;
  /** Its writer has the draft before them. */
  readonly isOpen: boolean;
}

/**
 * Tells in the list of conversations that a message or an instruction did not go out, or is only half written, and sends messages
 * when the network is back. Its writer may have gone on to another conversation.
 */
export function UnsentMark({ conversationId, isOpen }: UnsentMarkProps) {
  const translate = useTranslate();
  const composer = composerOf(conversationId);
  const { outgoing, sending, instructionFault, draft } = useController(composer);
  const isWaiting = outgoing.length > 0 && !sending;
  useOnceOnline(isWaiting, composer.resend);
  if (isWaiting || instructionFault) return <em>{translate('[未发送]')}</em>;
  return !isOpen && saysSomething(draft) && <em>{translate('[草稿]')}</em>;
}
