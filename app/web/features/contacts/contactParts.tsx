import { type LucideIcon, SearchX } from 'lucide-react';
import type { ReactNode } from 'react';
import type { MessageReport } from '#web/features/messaging/imRecords.ts';
import { type LatestRead, useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { ContactsStatus, ContactsView } from '#web/shared/navigation/contactsView.ts';
import { ignoringDoubleClicks } from '#web/shared/ui/ignoringDoubleClicks.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { useLongList } from '#web/shared/ui/useLongList.ts';
import type { ContactPerson } from './contactRecords.ts';
import type { ContactCallOptions } from './contactsApi.ts';
import type { ContactsController, ContactsState } from './contactsController.ts';
import type { FriendOverview } from './friendOverview.ts';

/** What the views of the contacts workspace are given and built from. */
export interface ContactViewProps {
  readonly controller: ContactsController;
  readonly friends: LatestRead<FriendOverview>;
  /** The text in the search box of the navigation. */
  readonly friendQuery: string;
  readonly status: ContactsStatus;
  readonly reports: ReportList;
  readonly onShow: (view: ContactsView, status?: ContactsStatus) => void;
  /** Writes to a person, asks them to be a friend, or leads to what they ask. */
  readonly onContact: (person: ContactPerson) => void;
  readonly onManage: (person: ContactPerson) => void;
  readonly onOpen: (conversationId: string) => void;
}

export interface ReportList {
  readonly items: readonly MessageReport[];
  readonly isReading: boolean;
  readonly error: string;
  readonly refresh: () => void;
}

interface ContactButtonProps {
  readonly text: string;
  /** Whom or what it is about, where a list has many like it. */
  readonly about?: string;
  /** What the element code of the workspace ends with. */
  readonly track: string;
  /** `is-primary`, `is-quiet` and the like. */
  readonly look?: string;
  readonly Icon?: LucideIcon;
  readonly disabled?: boolean;
  readonly type?: 'button' | 'submit';
  readonly onClick?: () => void;
}

export function ContactButton({ text, about, track, look = '', Icon, type = 'button', disabled, onClick }: ContactButtonProps) {
  const translate = useTranslate();
  return (
    <button
      className={`tv-button ${look}`}
      type={type}
      disabled={disabled}
      aria-description={about}
      data-track={trackOf(track)}
      // Where a row has gone the next one stands.
      onClick={ignoringDoubleClicks(onClick)}
    >
      {Icon && <Icon className="tv-icon is-small" aria-hidden />}
      {translate(text)}
    </button>
  );
}

export const trackOf = (point: string) => `features/contacts/ContactsWorkspace.${point}`;

/** A reading that nobody has asked for shows only in what is new. */
export const asAsked = <T,>(read: LatestRead<T>, { isUnasked }: ContactsState): LatestRead<T> =>
  isUnasked && read.data !== undefined ? { ...read, isReading: false, error: '' } : read;

/** What a view shows. It is read again after each write; after a failure nothing old stays. */
export function useViewRead<T>(
  controller: ContactsController,
  read: (options: ContactCallOptions) => Promise<T>,
  ...deps: readonly unknown[]
) {
  const state = useController(controller);
  const { busy, revision, unreadText } = state;
  const latest = useLatestRead((signal) => read({ signal }), [revision, ...deps], { fallback: '操作失败，请重试', keepOld: true });
  const { data, isReading, error } = asAsked(latest, state);
  return { data: error ? undefined : data, isReading, error: error && (unreadText || error), busy: busy || isReading };
}

interface ContactListProps<T> {
  /** Undefined until they are read. */
  readonly items: readonly T[] | undefined;
  readonly isReading: boolean;
  readonly error: string;
  readonly onRetry?: () => void;
  readonly retryTrack?: string;
  readonly reading?: string;
  /** What to say when there are none. */
  readonly empty: string;
  readonly children: (item: T) => ReactNode;
}

export function ContactList<T>(props: ContactListProps<T>) {
  const { items, isReading, error, onRetry, retryTrack, reading = '正在读取…', empty, children } = props;
  const { drawn, end } = useLongList(items ?? []);
  if (error) return <ContactProblem text={error} onRetry={onRetry} track={retryTrack} />;
  if (items?.length) {
    return (
      <ul className="tv-rows">
        {drawn.map(children)}
        {end && <li ref={end} className="tv-list-end" />}
      </ul>
    );
  }
  if (!isReading) return <ContactEmptyState text={empty} />;
  return <LoadingSkeleton variant="rows" count={3} text={reading} />;
}

interface ContactProblemProps {
  readonly text: string;
  readonly onRetry?: (() => void) | undefined;
  readonly track?: string | undefined;
}

export const ContactProblem = ({ text, onRetry, track = 'setRevision' }: ContactProblemProps) => (
  <Notice tone="error" text={text}>
    {onRetry && <ContactButton text="重试" track={track} look="is-small" onClick={onRetry} />}
  </Notice>
);

export function ContactEmptyState({ text }: { readonly text: string }) {
  const translate = useTranslate();
  return (
    <div className="tv-empty">
      <SearchX className="tv-icon" aria-hidden />
      <p>{translate(text)}</p>
    </div>
  );
}

interface PersonRowProps {
  readonly person: ContactPerson;
  readonly busy: boolean;
  readonly onContact: (person: ContactPerson) => void;
  /** Only where people can be blocked and reported. */
  readonly onManage?: (person: ContactPerson) => void;
}

export const PersonRow = ({ person, busy, onContact, onManage }: PersonRowProps) => (
  <li className="tv-row">
    <UserAvatar src={person.avatar} name={person.name} />
    <div className="tv-row-main">
      <strong className="tv-cut">{person.name}</strong>
      <small className="tv-cut">{person.subtitle}</small>
    </div>
    <div className="tv-row-end">
      <ContactButton
        text={person.relationLabel}
        about={person.name}
        track="personAction"
        look="is-small"
        disabled={busy || !(person.canChat || person.canRequest || person.canProcessRequest)}
        onClick={() => onContact(person)}
      />
      {onManage && (
        <ContactButton
          text="管理"
          about={person.name}
          track="setManaged"
          look="is-quiet is-small"
          disabled={busy || person.accountClosed}
          onClick={() => onManage(person)}
        />
      )}
    </div>
  </li>
);
