import { KeyRound, Plus } from 'lucide-react';
import { ConversationAvatar } from '#web/features/messaging/ConversationAvatar.tsx';
import { ContactButton, ContactList, type ContactViewProps, trackOf, useViewRead } from './contactParts.tsx';
import { contactsApi } from './contactsApi.ts';

export function GroupsView({ controller, friends, onOpen }: ContactViewProps) {
  const { data, busy, ...read } = useViewRead(controller, contactsApi.groups);

  function beginGroup() {
    // The friends to choose from are those of now.
    friends.refresh();
    controller.openDialog({ kind: 'create' });
  }

  return (
    <>
      <div className="tv-buttons">
        <ContactButton text="创建群聊" track="openGroupModal" look="is-soft" Icon={Plus} disabled={busy} onClick={beginGroup} />
        <ContactButton
          text="通过邀请码加入"
          track="openGroupModal.2"
          Icon={KeyRound}
          disabled={busy}
          onClick={() => controller.openDialog({ kind: 'join' })}
        />
      </div>
      <ContactList {...read} items={data} onRetry={controller.refresh} empty="暂无群聊，可创建或使用邀请码加入">
        {({ key, name, avatar, subtitle }) => (
          <li key={key}>
            <button className="tv-row" type="button" data-track={trackOf('openChat')} onClick={() => onOpen(key)}>
              <ConversationAvatar title={name} image={avatar} kind="group" />
              <span className="tv-row-main">
                <strong className="tv-cut">{name}</strong>
                <small className="tv-cut">{subtitle}</small>
              </span>
            </button>
          </li>
        )}
      </ContactList>
    </>
  );
}
