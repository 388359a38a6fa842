import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { PageMessage } from './PageMessage.tsx';

interface NotThereProps {
  readonly title: string;
  /** Why, as the service says it. */
  readonly detail: string;
  /** The address of a list from which the user can go on, and the text of the link to it. */
  readonly list: string;
  readonly label: string;
  readonly track: string;
  /** What else may help, such as a button that reads it again. */
  readonly children?: ReactNode;
}

/** Takes the place of a page about something that is not there, or not for this user. */
export function NotThere({ title, detail, list, label, track, children }: NotThereProps) {
  const translate = useTranslate();
  const ways = (
    <div className="tv-buttons">
      {children}
      <Link className="tv-button is-primary" to={list} data-track={track}>
        {translate(label)}
      </Link>
    </div>
  );
  return <PageMessage error title={title} detail={detail} action={ways} />;
}
