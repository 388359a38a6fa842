import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { TalkMessage } from './TalkMessage.tsx';

interface AssistantAtWorkProps {
  readonly assistant: string;
  /** What it has written so far. */
  readonly text: string | undefined;
  /** What it is doing. */
  readonly stage: string;
}

/** The answer while it is being written. */
export function AssistantAtWork({ assistant, text, stage }: AssistantAtWorkProps) {
  const translate = useTranslate();
  return (
    <TalkMessage assistant={assistant} isBusy>
      {text && <p className="tv-bubble tv-lines">{text}</p>}
      <p className="tv-message-meta" role="status">
        <span className="tv-spinner" aria-hidden />
        {translate(stage)}
      </p>
    </TalkMessage>
  );
}
