/*
 * Shows the members in the header of the open conversation, either as one picture that opens the
 * member view or as a strip with a button per member followed by adding and pinning. Both forms
 * work while the detail is still missing: the strip then shows a loading text and locks its
 * actions. Clicks are reported through the handlers, and the new state comes back as `detail` and
 * `busy`.
 */
import { Pin, UserRoundPlus } from 'lucide-react';
import { ConversationAvatar } from '#web/features/messaging/ConversationAvatar.tsx';
import { type ConversationDetail, memberName } from '#web/features/messaging/conversations.ts';
import { mayInvite } from '#web/features/messaging/memberRoles.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface ConversationHeaderMembersProps {
  readonly detail: ConversationDetail | undefined;
  /** The key of the action that runs; empty for none. */
  readonly busy: string;
  /**
   * Reachable only when `mayInvite` allows it and no action runs.
   */
  readonly onInvite: () => void;
  readonly onTogglePinned: () => void;
  /**
   * Takes no member: every picture in the strip opens the same view.
   */
  readonly onMembers: () => void;
  /** One picture in place of all members and what one does with them. */
  readonly compact?: boolean;
}

const track = (point: string) => `features/messaging/ConversationHeaderMembers.${point}`;

/** Who takes part in the open conversation. */
export function ConversationHeaderMembers({ compact = false, ...members }: ConversationHeaderMembersProps) {
  const translate = useTranslate();
  const { detail, onMembers } = members;
  // The hook above has to run before this return, so that the order of hooks stays the same if
  // `compact` changes. `members` holds the props without `compact`, which is what the strip
  // accepts.
  if (!compact) return <MemberStrip {...members} />;
  // Without a detail the picture gets a general title and no members, so the button is there from
  // the start.
  return (
    <button type="button" aria-label={translate('查看会话成员')} data-track={track('onMembers')} onClick={onMembers}>
      <ConversationAvatar
        title={detail?.title ?? '会话'}
        image={detail?.avatarUrl}
        kind={detail?.kind}
        members={detail?.members}
        viewerUserId={detail?.viewerUserId}
      />
    </button>
  );
}

/**
 * Locks adding and pinning while any action runs, whichever it is, whereas the spinner appears for
 * the key `pin` alone.
 */
function MemberStrip({ detail, busy, onInvite, onTogglePinned, onMembers }: Omit<ConversationHeaderMembersProps, 'compact'>) {
  const translate = useTranslate();
  // An unread detail counts as not allowed, so the button cannot be pressed before the rights are
  // known.
  const canInvite = detail !== undefined && mayInvite(detail);
  // The button is disabled both for a missing right and for a detail still being read; the hint
  // tells the two apart.
  const inviteHint = canInvite ? '添加成员' : detail ? '当前会话不支持添加成员或你没有权限' : '正在读取会话权限';
  // The text for an empty strip covers two cases: no detail yet, and a detail whose list is empty.
  // `aria-pressed` is false until the detail is there, and the pin button is locked meanwhile.
  return (
    <section className="tv-buttons" aria-label={translate('会话成员')}>
      {detail?.members.map((member) => {
        const { userId, avatarUrl } = member;
        const name = memberName(member);
        return (
          <button
            key={userId}
            type="button"
            aria-label={`${translate('查看成员：')}${name}`}
            title={name}
            data-track={track('onMembers.2')}
            onClick={onMembers}
          >
            <ConversationAvatar title={name} image={avatarUrl} />
          </button>
        );
      })}
      {!detail?.members.length && <small>{translate(detail ? '暂无成员' : '加载成员…')}</small>}
      <button
        className="tv-button is-quiet is-icon"
        type="button"
        aria-label={translate('添加成员')}
        title={translate(inviteHint)}
        disabled={!canInvite || busy !== ''}
        data-track={track('onInvite')}
        onClick={onInvite}
      >
        <UserRoundPlus className="tv-icon" aria-hidden />
      </button>
      <button
        className="tv-button is-quiet is-icon"
        type="button"
        aria-label={translate(detail?.pinned ? '取消会话置顶' : '置顶当前会话')}
        title={translate(detail?.pinned ? '取消置顶' : '置顶当前会话')}
        aria-pressed={detail?.pinned ?? false}
        disabled={!detail || busy !== ''}
        data-track={track('onTogglePinned')}
        onClick={onTogglePinned}
      >
        {busy === 'pin' ? <span className="tv-spinner" aria-hidden="true" /> : <Pin className="tv-icon" aria-hidden />}
      </button>
    </section>
  );
}
