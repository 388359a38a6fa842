import {
  Ban,
  CalendarCheck,
  ChevronDown,
  Flag,
  FolderKanban,
  Handshake,
  type LucideIcon,
  MessagesSquare,
  Radar,
  UserPlus,
  UserRoundCheck,
  UsersRound,
  X,
} from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { ContactsView } from '#web/shared/navigation/contactsView.ts';
import { SearchField } from '#web/shared/ui/SearchField.tsx';
import { ContactButton, ContactList, type ContactViewProps, PersonRow, trackOf } from './contactParts.tsx';
import type { ContactInvitationKind } from './contactRecords.ts';
import { contactsApi } from './contactsApi.ts';
import type { ContactsController } from './contactsController.ts';
import { type ContactCategory, contactCategories, contactViewLabels } from './contactViews.ts';
import { peopleMatching } from './friendOverview.ts';

interface ContactsNavigationProps extends Pick<ContactViewProps, 'controller' | 'friends' | 'friendQuery' | 'onShow' | 'onContact'> {
  readonly tabs: ReactNode;
  readonly shown: ContactsView;
  readonly onSearch: (query: string) => void;
}

export function ContactsNavigation(props: ContactsNavigationProps) {
  const { tabs, controller, friends, friendQuery, shown, onSearch, onShow, onContact } = props;
  const translate = useTranslate();
  const { busy } = useController(controller);
  const waiting = useWaiting(controller, friends.data?.pendingRequests.length);
  const found = friends.data && peopleMatching(friends.data.friends, friendQuery);
  return (
    <section className="tv-conversations" aria-label={translate('联系人列表')}>
      {tabs}
      <SearchField label="搜索联系人昵称、描述或编号" hint="搜索联系人" value={friendQuery} track={trackOf('input')} onChange={onSearch}>
        {friendQuery && (
          <button
            className="tv-button is-quiet is-small is-icon"
            type="button"
            aria-label={translate('清空联系人搜索')}
            data-track={trackOf('setFriendQuery')}
            onClick={() => onSearch('')}
          >
            <X className="tv-icon is-small" aria-hidden />
          </button>
        )}
      </SearchField>
      <div className="tv-scroll contacts-navigation">
        {contactCategories.map((category) => (
          <Category key={category.key} category={category} waiting={waiting} shown={shown} busy={busy} onShow={onShow} />
        ))}
        <header className="contacts-friends-head">
          <button type="button" data-track={trackOf('changeView.2')} onClick={() => onShow('friends')}>
            {translate('好友')}
            {friends.data && !friends.error && `（${friends.data.friends.length}）`}
          </button>
          <ContactButton
            text="添加好友"
            track="changeView.3"
            look="is-quiet is-small"
            Icon={UserPlus}
            disabled={busy}
            onClick={() => onShow('search')}
          />
        </header>
        <ContactList
          items={found}
          isReading={friends.isReading}
          error={friends.error}
          onRetry={friends.refresh}
          retryTrack="reloadOverview"
          reading="正在读取联系人…"
          empty={friendQuery ? '没有找到联系人' : '暂无好友，点击添加好友开始联系'}
        >
          {(friend) => <PersonRow key={friend.key} person={friend} busy={busy} onContact={onContact} />}
        </ContactList>
      </div>
    </section>
  );
}

interface CategoryProps {
  readonly category: ContactCategory;
  readonly waiting: Waiting;
  readonly shown: ContactsView;
  readonly busy: boolean;
  readonly onShow: (view: ContactsView) => void;
}

function Category({ category: { label, views }, waiting, shown, busy, onShow }: CategoryProps) {
  const translate = useTranslate();
  const [open, setOpen] = useState(true);
  const total = views.reduce((sum, view) => sum + (waiting[view] ?? 0), 0);
  return (
    <section className="contacts-category">
      <button type="button" aria-expanded={open} data-track={trackOf('setGroupOpen')} onClick={() => setOpen(!open)}>
        <ChevronDown className="tv-icon is-small" aria-hidden />
        <strong>{translate(label)}</strong>
        <small>{`${views.length} ${translate('项')}`}</small>
        {total > 0 && <b className="tv-badge">{total}</b>}
      </button>
      {open &&
        views.map((view) => {
          const Icon = icons[view];
          const count = waiting[view] ?? 0;
          return (
            <button
              key={view}
              type="button"
              aria-current={view === shown ? 'true' : undefined}
              disabled={busy}
              data-track={trackOf('changeView')}
              onClick={() => onShow(view)}
            >
              <Icon className="tv-icon" aria-hidden />
              <span>{translate(contactViewLabels[view].label)}</span>
              {count > 0 && <b className="tv-badge">{count}</b>}
            </button>
          );
        })}
    </section>
  );
}

const icons: Readonly<Record<ContactsView, LucideIcon>> = {
  friends: UsersRound,
  search: UserPlus,
  requests: UserRoundCheck,
  groups: MessagesSquare,
  collaborators: Handshake,
  appointments: CalendarCheck,
  projects: FolderKanban,
  matches: Radar,
  blocks: Ban,
  reports: Flag,
};

/** How much waits for the user, by view. */
type Waiting = Readonly<Partial<Record<ContactsView, number>>>;

function useWaiting(controller: ContactsController, requests: number | undefined): Waiting {
  return {
    requests,
    appointments: usePendingInvitations(controller, 'appointments'),
    projects: usePendingInvitations(controller, 'projects'),
  };
}

/** When it cannot be read, the number from before stands. */
function usePendingInvitations(controller: ContactsController, kind: ContactInvitationKind): number | undefined {
  const { revision } = useController(controller);
  const read = (signal: AbortSignal) => contactsApi.invitations(kind, 'pending', { signal });
  return useLatestRead(read, [revision], { fallback: '', keepOld: true }).data?.length;
}
