import { Flag, UserPlus } from 'lucide-react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { ContactButton, ContactList, type ContactViewProps, PersonRow, trackOf, useViewRead } from './contactParts.tsx';
import { contactsApi } from './contactsApi.ts';
import { peopleMatching } from './friendOverview.ts';

export function FriendsView({
  controller,
  friends: { data, isReading, error },
  friendQuery,
  onShow,
  onContact,
  onManage,
}: ContactViewProps) {
  const translate = useTranslate();
  const { busy } = useController(controller);
  return (
    <>
      <header className="contacts-toolbar">
        <h3>{translate('我的好友')}</h3>
        <ContactButton
          text="我的举报"
          track="changeView.6"
          look="is-quiet is-small"
          Icon={Flag}
          disabled={busy}
          onClick={() => onShow('reports')}
        />
        <RefreshButton isReading={busy || isReading} track={trackOf('setRevision.2')} onPress={controller.refresh} />
        <ContactButton
          text="添加好友"
          track="changeView.5"
          look="is-soft is-small"
          Icon={UserPlus}
          disabled={busy}
          onClick={() => onShow('search')}
        />
      </header>
      <ContactList
        items={data && peopleMatching(data.friends, friendQuery)}
        isReading={isReading}
        error={error && translate('暂时无法读取好友，请重试')}
        onRetry={controller.refresh}
        empty={friendQuery ? '没有匹配的好友' : '暂无好友，可通过手机号或昵称查找并添加'}
      >
        {(friend) => <PersonRow key={friend.key} person={friend} busy={busy} onContact={onContact} onManage={onManage} />}
      </ContactList>
    </>
  );
}

export function BlocksView({ controller, friendQuery, onContact, onManage }: ContactViewProps) {
  const translate = useTranslate();
  const { data, busy, ...read } = useViewRead(controller, contactsApi.blocks);
  return (
    <>
      <header className="contacts-toolbar">
        <h3>{translate('已屏蔽用户')}</h3>
        <RefreshButton isReading={busy} track={trackOf('setRevision.3')} onPress={controller.refresh} />
      </header>
      <ContactList
        {...read}
        items={data && peopleMatching(data, friendQuery)}
        onRetry={controller.refresh}
        empty={friendQuery ? '没有匹配的已屏蔽用户' : '暂无已屏蔽用户'}
      >
        {(person) => <PersonRow key={person.key} person={person} busy={busy} onContact={onContact} onManage={onManage} />}
      </ContactList>
    </>
  );
}

export function CollaboratorsView({ controller, onContact }: ContactViewProps) {
  const { data, busy, ...read } = useViewRead(controller, contactsApi.collaborators);
  return (
    <ContactList {...read} items={data} onRetry={controller.refresh} empty="暂无任务协作者">
      {(person) => <PersonRow key={person.key} person={person} busy={busy} onContact={onContact} />}
    </ContactList>
  );
}
