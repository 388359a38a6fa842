import { useEffect, useRef, useState } from 'react';
import type { ChatMessage } from '#web/features/messaging/chatMessages.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { trackOf } from './ModalFrame.tsx';
import { type SubmitDialogProps, SubmitFrame } from './SubmitFrame.tsx';
import { TextCount } from './TextCount.tsx';

interface EditMessageDialogProps extends SubmitDialogProps {
  readonly message: ChatMessage;
  readonly onSubmit: (text: string) => void;
}

const longestText = 6_000;

export function EditMessageDialog({ message: { content }, onSubmit, ...dialog }: EditMessageDialogProps) {
  const translate = useTranslate();
  const [text, setText] = useState(content);
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => field.current?.setSelectionRange(content.length, content.length), [content]);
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
      onSubmit={() => onSubmit(text.trim())}
    >
      <div className="tv-field">
        <textarea
          ref={field}
          className="tv-input"
          aria-label={translate('消息内容')}
          maxLength={longestText}
          value={text}
          data-track={trackOf('EditMessageDialog.textarea')}
          onChange={({ target }) => setText(target.value)}
        />
        <TextCount text={text} longest={longestText} />
      </div>
    </SubmitFrame>
  );
}
