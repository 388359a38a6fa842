import { useState } from 'react';
import { messageInWords } from '#web/features/messaging/chatMessages.ts';
import { type MessageList, messageKey } from '#web/features/messaging/messageList.ts';
import { isSeqAfter, newestSeq } from '#web/features/messaging/messageSeq.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

/** Of a burst, the last ones are read out. */
const mostRead = 5;

interface ArrivalsProps {
  readonly messages: MessageList;
  /** What comes with the first reading is not news. */
  readonly loading: boolean;
}

/** Lets a screen reader say what others have just written, wherever the view is. The list itself stays silent: its rows come and go as it is scrolled. */
export function Arrivals({ messages, loading }: ArrivalsProps) {
  const translate = useTranslate();
  const newest = newestSeq(messages);
  const [known, setKnown] = useState({ loading, newest, before: newest });
  if (known.loading !== loading || known.newest !== newest) {
    setKnown({ loading, newest, before: known.loading === loading ? known.newest : newest });
  }
  const latest = messages.slice(Math.max(0, messages.length - mostRead));
  return (
    <div className="tv-hidden-text" aria-live="polite">
      {latest.map(
        (message) =>
          !message.mine && isSeqAfter(message.seq, known.before) && <p key={messageKey(message)}>{messageInWords(message, translate)}</p>,
      )}
    </div>
  );
}
