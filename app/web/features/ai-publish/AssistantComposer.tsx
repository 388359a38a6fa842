import { SendHorizontal, Square } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ignoringDoubleClicks } from '#web/shared/ui/ignoringDoubleClicks.ts';

interface AssistantComposerProps {
  readonly label: string;
  readonly placeholder: string;
  readonly longest: number;
  readonly value: string;
  /** Nothing may be written now. While the assistant works, one may go on writing. */
  readonly disabled: boolean;
  readonly canSend: boolean;
  readonly onChange: (value: string) => void;
  readonly onSend: () => unknown;
  /** While the assistant answers. */
  readonly onStop: (() => unknown) | undefined;
  readonly tracks: Readonly<Record<'field' | 'send' | 'stop', string>>;
  /** At the beginning of its toolbar: what can be put beside the words. */
  readonly children?: ReactNode;
}

/** Where one writes to a publish assistant. */
export function AssistantComposer(props: AssistantComposerProps) {
  const { label, placeholder, longest, value, disabled, canSend, onChange, onSend, onStop, tracks, children } = props;
  const translate = useTranslate();
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    // Words that were picked with a button are gone on with here.
    if (value && document.activeElement?.matches('.assistant-workspace button')) field.current?.focus();
  }, [value]);

  /** The button is locked or another one afterwards, and one goes on writing. */
  const pressed = (act: () => unknown) =>
    ignoringDoubleClicks(() => {
      void act();
      field.current?.focus();
    });

  function press(event: KeyboardEvent) {
    // Enter belongs to the input method while it composes; 229 is how some of them tell.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing || event.keyCode === 229) return;
    event.preventDefault();
    if (canSend) onSend();
  }

  return (
    <div className="tv-composer-pane">
      <textarea
        ref={field}
        rows={3}
        maxLength={longest}
        aria-label={translate(label)}
        placeholder={disabled ? '' : translate(placeholder)}
        value={value}
        disabled={disabled}
        data-track={tracks.field}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={press}
      />
      <div className="composer-toolbar">
        {children}
        <span className="tv-hint">{translate('Enter 发送 · Shift + Enter 换行')}</span>
        <span className="tv-count">
          {value.length.toLocaleString('en-US')} / {longest.toLocaleString('en-US')}
        </span>
        {onStop ? (
          <button className="tv-button" type="button" data-track={tracks.stop} onClick={pressed(onStop)}>
            <Square className="tv-icon is-small" aria-hidden />
            {translate('停止')}
          </button>
        ) : (
          <button className="tv-button is-primary" type="button" disabled={!canSend} data-track={tracks.send} onClick={pressed(onSend)}>
            <SendHorizontal className="tv-icon is-small" aria-hidden />
            {translate('发送')}
          </button>
        )}
      </div>
    </div>
  );
}
