import { ArrowLeft } from 'lucide-react';
import { type ComponentType, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useLocation, useSearchParams } from 'react-router';
import { MessageWorkspace } from '#web/features/messaging/panes/MessageWorkspace.tsx';
import { NodePushes } from '#web/features/node-pushes/NodePushes.tsx';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import {
  type ContactsStatus,
  type ContactsView,
  contactsSearchParams,
  friendSoughtBy,
  parseContactsView,
} from '#web/shared/navigation/contactsView.ts';
import { useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { ContactDialogs } from './ContactDialogs.tsx';
import { ContactSafetyDialog } from './ContactSafetyDialog.tsx';
import { ContactsNavigation } from './ContactsNavigation.tsx';
import { asAsked, ContactProblem, type ContactViewProps, type ReportList, trackOf } from './contactParts.tsx';
import type { ContactPerson } from './contactRecords.ts';
import { createContactsController } from './contactsController.ts';
import { contactViewLabels } from './contactViews.ts';
import { readFriendOverview } from './friendOverview.ts';
import { GroupsView } from './GroupsView.tsx';
import { AppointmentsView, ProjectsView } from './InvitationsView.tsx';
import { BlocksView, CollaboratorsView, FriendsView } from './PeopleViews.tsx';
import { ReportsView } from './ReportsView.tsx';
import { RequestsView } from './RequestsView.tsx';
import { SearchView } from './SearchView.tsx';
import './ContactsWorkspace.css';

export interface ContactsWorkspaceProps {
  /** The section tabs of the page, which stand at the top of the navigation column. */
  readonly tabs: ReactNode;
  readonly onOpen: (conversation: { readonly id: string }) => void;
  readonly reports: ReportList;
}

const views: Readonly<Record<ContactsView, ComponentType<ContactViewProps>>> = {
  friends: FriendsView,
  search: SearchView,
  requests: RequestsView,
  groups: GroupsView,
  collaborators: CollaboratorsView,
  appointments: AppointmentsView,
  projects: ProjectsView,
  reports: ReportsView,
  blocks: BlocksView,
  matches: () => <NodePushes embedded />,
};

/** Friends, groups and invitations. What is shown stands in the address. */
export const ContactsWorkspace = (props: ContactsWorkspaceProps) => <Workspace key={useCurrentUserId()} {...props} />;

function Workspace({ tabs, onOpen, reports }: ContactsWorkspaceProps) {
  const translate = useTranslate();
  const [query, setQuery] = useSearchParams();
  const { view, status, returnToTasks } = parseContactsView(query);
  /** On narrow windows a view stands in the place of the navigation; that of the friends only when it is asked for. */
  const [friendsOpen, setFriendsOpen] = useState(false);
  const [friendQuery, setFriendQuery] = useState(friendSoughtBy(useLocation().state));
  const [managed, manage] = useState<ContactPerson>();

  const [controller] = useState(createContactsController);
  const state = useController(controller);
  const { busy, notice, error, revision } = state;
  const open = useEffectEvent((id: string) => onOpen({ id }));
  useEffect(() => controller.open((id) => open(id)), [controller]);
  const overview = useLatestRead((signal) => readFriendOverview({ signal }), [revision, view], {
    fallback: '操作失败，请重试',
    keepOld: true,
  });
  const friends = asAsked(overview, state);
  useAutoRefresh(controller.lookForNews, () => !busy && !error);

  // What was said concerned the view before.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever another view is shown.
  useEffect(() => controller.clearMessages(), [controller, view, status]);

  function show(next: ContactsView, nextStatus: ContactsStatus = 'all') {
    if (busy) return;
    setFriendsOpen(next === 'friends');
    if (next === view && nextStatus === status) return;
    setFriendQuery('');
    setQuery(contactsSearchParams(query, next, nextStatus));
  }

  function contact(person: ContactPerson) {
    if (person.canProcessRequest) show('requests');
    else if (person.canRequest) controller.openDialog({ kind: 'friend', person });
    else void controller.openFriendChat(person);
  }

  const shared: ContactViewProps = {
    controller,
    friends,
    friendQuery,
    status,
    reports,
    onShow: show,
    onContact: contact,
    onManage: manage,
    onOpen: (id) => onOpen({ id }),
  };
  const heading = useRef<HTMLHeadingElement>(null);
  const toldView = useRef(view);
  useEffect(() => {
    // Beside the list another view would come in silence.
    if (toldView.current !== view) heading.current?.focus();
    toldView.current = view;
  }, [view]);
  const { label, hint } = contactViewLabels[view];
  const View = views[view];
  return (
    <MessageWorkspace contacts detailsOpen={false} mobileChat={view !== 'friends' || friendsOpen}>
      <ContactsNavigation {...shared} tabs={tabs} shown={view} onSearch={setFriendQuery} />
      <section className="tv-chat" aria-label={translate(label)}>
        <header className="tv-chat-head">
          <button
            className="tv-button is-quiet is-icon tv-chat-back"
            type="button"
            aria-label={translate('返回联系人列表')}
            data-track={trackOf('changeView.4')}
            onClick={() => {
              show('friends');
              setFriendsOpen(false);
            }}
          >
            <ArrowLeft className="tv-icon" aria-hidden />
          </button>
          <div>
            <h2 ref={heading} tabIndex={-1}>
              {translate(label)}
            </h2>
            <small>{translate(hint)}</small>
          </div>
          {returnToTasks && <PageBack to="/tasks" label="返回任务市场" />}
        </header>
        <div className="contacts-view">
          <Notice tone="success" text={notice} />
          {error && <ContactProblem text={error} onRetry={view === 'search' ? undefined : controller.refresh} />}
          <View {...shared} />
        </div>
      </section>
      <ContactDialogs controller={controller} friends={friends} />
      {managed && (
        <ContactSafetyDialog
          person={managed}
          onClose={() => manage(undefined)}
          onChanged={(text) => {
            controller.notify(text);
            controller.refresh();
            reports.refresh();
          }}
        />
      )}
    </MessageWorkspace>
  );
}
