/*
 * Lists the members with their roles and, where the viewer has the rights, buttons to change a
 * role, hand over the group or remove somebody. Role changes run through `useRoleEditing`, which
 * supplies the detail to draw, the member being edited and the outcome to tell. The other two go
 * out through `actions` and are locked by `busyAction`. The rights come from the helpers in
 * `memberRoles`, asked anew on every render, so buttons and picker follow the detail.
 */
import { type ComponentProps, Fragment, useState } from 'react';
import type { DetailPanelActions } from '#web/features/messaging/actions/conversationActions.ts';
import { ConversationAvatar } from '#web/features/messaging/ConversationAvatar.tsx';
import { type ConversationDetail, type ConversationMember, memberName } from '#web/features/messaging/conversations.ts';
import {
  groupRoleLabel,
  hasRole,
  mayChangeRole,
  mayInvite,
  mayRemoveMember,
  memberRoleChoices,
  ownsGroup,
  type RoleChoice,
} from '#web/features/messaging/memberRoles.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { PanelSection, trackOf } from './PanelSection.tsx';
import { useRoleEditing } from './useRoleEditing.ts';
import './ConversationMembers.css';

interface ConversationMembersProps {
  readonly detail: ConversationDetail;
  readonly busyAction: string;
  readonly actions: DetailPanelActions;
}

/** A group may have hundreds, and what stands below them has to stay near. */
const shownAtFirst = 20;

/** Who takes part, and what the viewer may do with each of them. */
export function ConversationMembers({ detail: pageDetail, busyAction, actions }: ConversationMembersProps) {
  const translate = useTranslate();
  // From here on the detail of the hook is used, not that of the page: it shows a role read back
  // after saving even if the page still passes the old detail. Mixing the two could pair a new
  // role with old rights.
  const roles = useRoleEditing(pageDetail);
  const { detail } = roles;
  const { members, kind } = detail;
  // Goes one way: once all are shown, the short list returns only after a remount.
  const [showsAll, setShowsAll] = useState(false);

  // False when inviting is not allowed, which leaves the end of the heading empty.
  const inviteButton = mayInvite(detail) && (
    <CommandButton
      look="is-link is-small"
      text="邀请成员"
      disabled={busyAction === 'invite'}
      track={trackOf('onInvite')}
      onPress={actions.onInvite}
    />
  );

  // `slice` with an undefined end takes the whole list. With 21 members the first 20 and the
  // button show; with exactly 20 there is no button. The picker is a list item of its own below
  // the member being edited, and a fragment keeps both under one key. It also asks `mayChangeRole`
  // again, so it disappears if that right is lost while it is open. Cancelling toggles the same
  // id, which closes it.
  return (
    <PanelSection heading={`${translate(kind === 'direct' ? '成员' : '群成员')}（${members.length}）`} end={inviteButton}>
      <ul className="tv-people">
        {members.slice(0, showsAll ? undefined : shownAtFirst).map((member) => (
          <Fragment key={member.userId}>
            <li className="tv-person">
              <ConversationAvatar title={memberName(member)} image={member.avatarUrl} className="is-small" />
              <span className="tv-cut">{memberName(member)}</span>
              <small className="tv-muted">
                {translate(groupRoleLabel(member.role))}
                {member.muteUntil && ` · ${translate('禁言中')}`}
              </small>
              <MemberActions member={member} detail={detail} busyAction={busyAction} actions={actions} roles={roles} />
            </li>
            {roles.editedId === member.userId && mayChangeRole(detail, member) && (
              <li>
                <RolePicker
                  member={member}
                  saving={roles.saving}
                  onChoose={(choice) => roles.save(member, choice)}
                  onCancel={() => roles.toggle(member.userId)}
                />
              </li>
            )}
          </Fragment>
        ))}
      </ul>
      {!showsAll && members.length > shownAtFirst && (
        <CommandButton look="is-quiet is-small" text="查看全部成员" track={trackOf('setShowsAll')} onPress={() => setShowsAll(true)} />
      )}
      {roles.done && (
        <p className="tv-hint" role="status">
          {translate(roles.done)}
        </p>
      )}
      {roles.error && (
        <p className="tv-error" role="alert">
          {translate(roles.error)}
        </p>
      )}
    </PanelSection>
  );
}

/**
 * `detail` is here the one from `useRoleEditing`, as the list passes it on.
 */
interface MemberActionsProps extends ConversationMembersProps {
  readonly member: ConversationMember;
  readonly roles: ReturnType<typeof useRoleEditing>;
}

/** Nothing for the viewer and for the owner. */
function MemberActions({ member, detail, busyAction, actions, roles }: MemberActionsProps) {
  const { userId } = member;
  const name = memberName(member);
  const canChangeRole = mayChangeRole(detail, member);
  const canRemove = mayRemoveMember(detail, member);
  // About the viewer, not the member: handing over the group is up to its owner.
  const isOwners = ownsGroup(detail);
  // The last condition avoids an empty row of buttons for a viewer without any of the three
  // rights.
  if (userId === detail.viewerUserId || hasRole(member, 'owner') || !(canChangeRole || canRemove || isOwners)) return null;
  // The texts repeat for every member, so `aria-description` adds the name that tells them apart.
  // The role button is locked by the saving of the hook, the other two by their own running key.
  // While one member is being removed, that button is locked in every row, because the key names
  // the action and not the person.
  return (
    <div className="tv-buttons">
      {canChangeRole && (
        <MemberButton
          text="角色"
          track="setRoleEditing"
          aria-description={name}
          aria-expanded={roles.editedId === userId}
          disabled={roles.saving}
          onClick={() => roles.toggle(userId)}
        />
      )}
      {isOwners && (
        <MemberButton
          text="转让群主"
          track="onTransferOwner"
          aria-description={name}
          disabled={busyAction === 'transfer-owner'}
          onClick={() => actions.onTransferOwner(userId, name)}
        />
      )}
      {canRemove && (
        <MemberButton
          text="移出"
          track="onRemoveMember"
          aria-description={name}
          danger
          disabled={busyAction === 'remove-member'}
          onClick={() => actions.onRemoveMember(userId, name)}
        />
      )}
    </div>
  );
}

/**
 * Takes any attribute of a button besides its own three, such as the ARIA ones used above.
 */
interface MemberButtonProps extends ComponentProps<'button'> {
  readonly text: string;
  readonly track: string;
  readonly danger?: boolean;
}

function MemberButton({ text, track, danger = false, ...button }: MemberButtonProps) {
  const translate = useTranslate();
  // The attributes of the caller are spread last and win, so a `className` passed in would replace
  // the whole look and not add to it.
  return (
    <button className={`tv-button is-quiet is-small${danger ? ' is-danger' : ''}`} type="button" data-track={trackOf(track)} {...button}>
      {translate(text)}
    </button>
  );
}

interface RolePickerProps {
  readonly member: ConversationMember;
  readonly saving: boolean;
  /**
   * Gets the whole choice, not just the role word, and the list adds the member before saving.
   */
  readonly onChoose: (choice: RoleChoice) => void;
  readonly onCancel: () => void;
}

/**
 * A disabled `fieldset` disables all controls inside it, so while saving neither another role nor
 * cancelling can be pressed.
 */
function RolePicker({ member, saving, onChoose, onCancel }: RolePickerProps) {
  const translate = useTranslate();
  return (
    <fieldset className="details-roles" aria-label={`${translate('设置')} ${memberName(member)} ${translate('的角色')}`} disabled={saving}>
      {memberRoleChoices.map((choice) => {
        // Marks the present role without locking it; pressing it calls `onChoose` like any other.
        const isCurrent = hasRole(member, choice.role);
        return (
          <button
            key={choice.role}
            className="tv-button is-quiet is-small"
            type="button"
            aria-pressed={isCurrent}
            data-track={trackOf('saveRole')}
            onClick={() => onChoose(choice)}
          >
            {translate(choice.label)}
            {isCurrent && <small>{translate('当前角色')}</small>}
          </button>
        );
      })}
      <MemberButton text="取消" track="setRoleEditing.2" onClick={onCancel} />
    </fieldset>
  );
}
