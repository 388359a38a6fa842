import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { composerOf } from './composer.ts';

/** Tells in the list of conversations that a message did not go out. Its writer may have gone on to another conversation. */
export function UnsentMark({ conversationId }: { readonly conversationId: string }) {
  const translate = useTranslate();
  const { outgoing, sending } = useController(composerOf(conversationId));
  return outgoing.length > 0 && !sending && <em>{translate('[未发送]')}</em>;
}
