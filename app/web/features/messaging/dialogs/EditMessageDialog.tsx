import { useEffect, useRef } from 'react';
import type { ChatMessage } from '#web/features/messaging/chatMessages.ts';
import type { Edits } from '#web/shared/commands/mergeEdits.ts';
import { useKeptEdits } from '#web/shared/commands/useKeptEdits.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { KeptEdits } from '#web/shared/ui/KeptEdits.tsx';
import { trackOf } from './ModalFrame.tsx';
import { type SubmitDialogProps, SubmitFrame } from './SubmitFrame.tsx';
import { TextCount } from './TextCount.tsx';

interface EditMessageDialogProps extends SubmitDialogProps {
  readonly message: ChatMessage;
  /** `onSent` is called once the service has the text. */
  readonly onSubmit: (edits: Edits<string>, onSent: () => void) => void;
}

const longestText = 6_000;
const names = [['content', '消息内容']] as const;

export function EditMessageDialog({ message: { id, content }, onSubmit, ...dialog }: EditMessageDialogProps) {
  const translate = useTranslate();
  const { form, edits, edit, forget } = useKeptEdits(`im-edit:${id}`, { content: '' }, { content });
  const { content: text } = form;
  const field = useRef<HTMLTextAreaElement>(null);
  const undo = () => {
    forget();
    field.current?.focus();
  };
  useEffect(() => field.current?.setSelectionRange(field.current.value.length, field.current.value.length), []);
  return (
    <SubmitFrame
      {...dialog}
      name="EditMessageDialog"
      title={translate('编辑消息')}
      description={translate('编辑后对方会看到“已编辑”标记，编辑记录由服务端留痕。')}
      submitText={translate('保存')}
      first={field}
      holdsText={text !== content}
      canSubmit={text.trim() !== '' && text !== content}
      onSubmit={() => onSubmit({ before: edits.before.content, typed: text.trim() }, forget)}
    >
      <KeptEdits edits={form} saved={{ content }} names={names} track={trackOf('EditMessageDialog.undo')} onForget={undo} />
      <div className="tv-field">
        <textarea
          ref={field}
          className="tv-input"
          aria-label={translate('消息内容')}
          maxLength={longestText}
          value={text}
          data-track={trackOf('EditMessageDialog.textarea')}
          onChange={({ target }) => edit({ content: target.value })}
        />
        <TextCount text={text} longest={longestText} />
      </div>
    </SubmitFrame>
  );
}
