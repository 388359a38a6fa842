/*
 * Offers the actions that concern the conversation as a whole, in a section that can be folded.
 * `offersFor` turns the detail and the blocked users into a list of plain records, and the
 * component draws a button for each and looks its handler up in `actions` by name. Fitting a new
 * action in therefore mostly means adding a record. Whether something is pinned, muted or blocked
 * is read from the props, so a button changes once new data arrives and not on the click.
 */
import { ChevronDown, ChevronUp } from 'lucide-react';
import { useState } from 'react';
import type { DetailPanelActions } from '#web/features/messaging/actions/conversationActions.ts';
import { type ConversationDetail, peerIn } from '#web/features/messaging/conversations.ts';
import { mayInvite } from '#web/features/messaging/memberRoles.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { PanelSection, trackOf } from './PanelSection.tsx';

interface ConversationManagementProps {
  readonly detail: ConversationDetail;
  readonly blockedUserIds: readonly string[];
  readonly busyAction: string;
  readonly actions: DetailPanelActions;
}

/** What one does with the whole conversation. */
export function ConversationManagement({ detail, blockedUserIds, busyAction, actions }: ConversationManagementProps) {
  const translate = useTranslate();
  // Starts unfolded. Folding removes the buttons from the page but is forgotten when the component
  // is unmounted.
  const [isOpen, setOpen] = useState(true);
  // Every kind but `direct` gets the group heading, tasks and services included.
  const heading = translate(detail.kind === 'direct' ? '会话操作' : '群管理');
  const toggle = `${translate(isOpen ? '收起' : '展开')}${heading}`;
  const Chevron = isOpen ? ChevronUp : ChevronDown;
  const toggleButton = (
    <button
      className="tv-button is-quiet is-icon is-small"
      type="button"
      aria-label={toggle}
      title={toggle}
      aria-expanded={isOpen}
      data-track={trackOf('setManagementOpen')}
      onClick={() => setOpen(!isOpen)}
    >
      <Chevron className="tv-icon" aria-hidden />
    </button>
  );

  // The text of an offer is its key, so the texts in one list have to differ. A button is locked
  // only while its own action runs; the others stay usable. Where a label exists it replaces the
  // text for screen readers, so a pinned conversation announces that pressing will unpin it.
  return (
    <PanelSection heading={heading} end={toggleButton}>
      {isOpen && (
        <div className="tv-buttons">
          {offersFor(detail, blockedUserIds).map(({ text, label, pressed, isDanger, key, handler }) => (
            <button
              key={text}
              className={`tv-button is-small ${isDanger ? 'is-danger' : ''}`}
              type="button"
              aria-label={label && translate(label)}
              title={label && translate(label)}
              aria-pressed={pressed}
              disabled={key !== undefined && key === busyAction}
              data-track={trackOf(handler)}
              onClick={actions[handler]}
            >
              {translate(text)}
            </button>
          ))}
        </div>
      )}
    </PanelSection>
  );
}

interface Offer {
  readonly text: string;
  /** What it does now, where the text alone does not say it. */
  readonly label?: string;
  /** Whether it holds now, for what can be undone. */
  readonly pressed?: boolean;
  /**
   * Changes the look alone; the button itself asks for no confirmation.
   */
  readonly isDanger?: boolean;
  /** The key of its action. */
  readonly key?: string;
  /**
   * The button passes the handler straight to `onClick`, so it must work without a member or a
   * setting. The excluded ones need such arguments and are called from other sections.
   */
  readonly handler: Exclude<keyof DetailPanelActions, 'onTransferOwner' | 'onRemoveMember' | 'onSavePushPreference'>;
}

function offersFor(detail: ConversationDetail, blockedUserIds: readonly string[]): readonly Offer[] {
  const { kind, pinned, muted, archived } = detail;
  const isDirect = kind === 'direct';
  const isGroup = kind === 'group';
  // Blocking concerns one person, so a peer is sought in direct conversations only. It can still
  // be undefined there, if nobody but the viewer is listed.
  const peer = isDirect ? peerIn(detail) : undefined;
  const isBlocked = peer !== undefined && blockedUserIds.includes(peer.userId);
  // Conditions leave `false` in the list, which keeps the order of the buttons readable here. A
  // task whose viewer may not invite gets five: pin, mute, archive, clear and report. Reporting
  // has no key, so it is never locked by a running action.
  const offers: readonly (Offer | false)[] = [
    { text: '置顶', label: pinned ? '取消置顶' : '置顶会话', pressed: pinned, key: 'pin', handler: 'onTogglePinned' },
    { text: '静音', label: muted ? '取消静音' : '静音会话', pressed: muted, key: 'mute', handler: 'onToggleMuted' },
    { text: '归档', label: archived ? '取消归档' : '归档会话', pressed: archived, key: 'archive', handler: 'onToggleArchived' },
    { text: '清空', key: 'clear', handler: 'onClear' },
    mayInvite(detail) && { text: '邀请', key: 'invite', handler: 'onInvite' },
    isGroup && { text: '复制群邀请口令', key: 'invite-token', handler: 'onCopyInviteToken' },
    peer !== undefined && {
      text: '屏蔽',
      label: isBlocked ? '解除屏蔽' : '单向屏蔽该成员',
      pressed: isBlocked,
      key: 'block',
      handler: isBlocked ? 'onUnblockPeer' : 'onBlockPeer',
    },
    { text: '举报', label: isDirect ? '举报用户' : '举报群聊', isDanger: true, handler: 'onReportPeer' },
    isGroup && { text: '退出群聊', isDanger: true, key: 'leave', handler: 'onLeave' },
  ];
  // Drops the offers whose condition did not hold, so the component sees records alone.
  return offers.filter((offer) => offer !== false);
}
