import { AlarmClock, AtSign, Paperclip } from 'lucide-react';
import { useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface ComposerToolbarProps {
  readonly length: number;
  readonly longest: number;
  readonly canChat: boolean;
  readonly canAttach: boolean;
  readonly canSchedule: boolean;
  readonly canSend: boolean;
  readonly sendText: string;
  /** What is being done with the message; empty for nothing. */
  readonly busyText: string;
  readonly mentionOpen: boolean;
  readonly onMentionOpen: (open: boolean) => void;
  readonly onFiles: (files: readonly File[]) => void;
  readonly onSchedule: () => void;
  readonly onSend: () => void;
}

export function ComposerToolbar({ length, longest, sendText, busyText, mentionOpen, ...toolbar }: ComposerToolbarProps) {
  const translate = useTranslate();
  const fileInput = useRef<HTMLInputElement>(null);
  const tools = [
    {
      text: '提及',
      label: '选择成员或智能体',
      hint: '选择成员或智能体',
      Icon: AtSign,
      track: 'setMentionOpen',
      isEnabled: toolbar.canChat,
      isPressed: mentionOpen,
      run: () => toolbar.onMentionOpen(!mentionOpen),
    },
    {
      text: '附件',
      label: '添加附件',
      hint: '发送文件',
      Icon: Paperclip,
      track: 'button.4',
      isEnabled: toolbar.canAttach,
      run: () => fileInput.current?.click(),
    },
    {
      text: '定时',
      label: '定时发送',
      hint: '定时发送，或查看、取消待发送的定时消息',
      Icon: AlarmClock,
      track: 'setDialog',
      isEnabled: toolbar.canSchedule,
      run: toolbar.onSchedule,
    },
  ];

  return (
    <div className="composer-toolbar">
      <input
        ref={fileInput}
        type="file"
        hidden
        multiple
        data-track="pages/MessagesPage.input.3"
        onChange={({ target }) => {
          toolbar.onFiles(Array.from(target.files ?? []));
          target.value = '';
        }}
      />
      {tools.map(({ text, label, hint, Icon, track, isEnabled, isPressed, run }) => (
        <button
          key={track}
          className="tv-button is-quiet is-small"
          type="button"
          aria-label={translate(label)}
          title={translate(hint)}
          aria-pressed={isPressed}
          disabled={!isEnabled}
          data-track={`pages/MessagesPage.${track}`}
          onClick={run}
        >
          <Icon className="tv-icon" aria-hidden />
          <span>{translate(text)}</span>
        </button>
      ))}
      <span className="tv-hint">{translate('Enter 发送 · Shift + Enter 换行')}</span>
      <span className="tv-count" role="img" aria-label={`${translate('已输入字数')} ${length}`}>
        {length} / {longest}
      </span>
      <button
        className="tv-button is-primary"
        type="button"
        disabled={!toolbar.canSend}
        aria-busy={busyText !== ''}
        data-track="pages/MessagesPage.sendMessage"
        onClick={toolbar.onSend}
      >
        {busyText && <span className="tv-spinner" aria-hidden="true" />}
        {translate(busyText || sendText)}
      </button>
    </div>
  );
}
