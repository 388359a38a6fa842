import { Bot } from 'lucide-react';
import type { ReactNode } from 'react';
import { OwnAvatar } from '#web/features/auth/OwnAvatar.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface TalkMessageProps {
  /** The assistant who speaks. Without one the user does. */
  readonly assistant?: string | undefined;
  /** The same one has just spoken, or goes on speaking: who it is is said once. */
  readonly follows?: boolean;
  readonly isFollowed?: boolean;
  /** It is still being written. */
  readonly isBusy?: boolean;
  /** It is not news. */
  readonly isHeard?: boolean | undefined;
  /** A `tv-bubble` with words, or `tv-panels` with what the assistant lays before the user; below them `tv-buttons`. */
  readonly children: ReactNode;
}

/** One contribution to the talk with a publish assistant. */
export function TalkMessage({ assistant, follows, isFollowed, isBusy, isHeard, children }: TalkMessageProps) {
  const translate = useTranslate();
  const look = [!assistant && 'is-mine', follows && 'is-follow', isFollowed && 'is-followed'].filter(Boolean).join(' ');
  return (
    <article className={`tv-message ${look}`} aria-busy={isBusy} aria-live={isHeard ? 'off' : undefined}>
      {assistant || follows ? (
        <span className={`tv-avatar ${assistant ? 'is-accent' : ''}`} aria-hidden>
          {!follows && <Bot className="tv-icon" />}
        </span>
      ) : (
        <OwnAvatar />
      )}
      <span className="tv-message-name">{translate(assistant ?? '我')}</span>
      {children}
    </article>
  );
}
