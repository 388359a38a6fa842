/*
 * Draws the side panel of the open conversation: a head with a button that closes it, and the
 * title below. The panel holds no state; whether it is open is up to the parent, which hears of
 * the button through `onClose`.
 */
import { X } from 'lucide-react';
import type { ConversationDetail } from './conversations.ts';
import type { MessageReport, PushPreference } from './imRecords.ts';

/**
 * The callbacks without arguments mean the open conversation or the other person in it, so the
 * parent has to know which one is open. Those about a member name that member.
 */
export interface DetailPanelActions {
  readonly onTogglePinned: () => void;
  readonly onToggleMuted: () => void;
  readonly onToggleArchived: () => void;
  readonly onClear: () => void;
  readonly onInvite: () => void;
  readonly onCopyInviteToken: () => void;
  readonly onBlockPeer: () => void;
  readonly onUnblockPeer: () => void;
  readonly onReportPeer: () => void;
  readonly onLeave: () => void;
  /**
   * Id and name are both plain strings, so the compiler does not notice when they are swapped; the
   * id comes first, here and in the next one.
   */
  readonly onTransferOwner: (userId: string, name: string) => void;
  readonly onRemoveMember: (userId: string, name: string) => void;
  /**
   * Takes just these two fields, not the whole preference.
   */
  readonly onSavePushPreference: (preference: Pick<PushPreference, 'notifyLevel' | 'previewPolicy'>) => void;
}

interface ConversationDetailPanelProps {
  readonly onClose: () => void;
  /**
   * While it is undefined the title is left out, but the head and its closing button are drawn all
   * the same.
   */
  readonly detail: ConversationDetail | undefined;
  readonly reports: readonly MessageReport[];
  readonly reportsLoading: boolean;
  readonly reportsError: string;
  readonly pushPreference: PushPreference | undefined;
  readonly blockedUserIds: readonly string[];
  /** The key of the action that runs; empty for none. */
  readonly busyAction: string;
  readonly actions: DetailPanelActions;
}

/** Not built yet, but for its head: what belongs to the open conversation. */
export const ConversationDetailPanel = ({ detail, onClose }: ConversationDetailPanelProps) => (
  <aside className="tv-details" id="conversation-details" aria-label="会话详情">
    <div className="tv-panel">
      <div className="tv-panel-head">
        <h2>会话详情</h2>
        <button
          className="tv-button is-quiet is-icon is-small"
          type="button"
          aria-label="关闭会话详情"
          data-track="features/messaging/ConversationDetailPanel.onClose"
          onClick={onClose}
        >
          <X className="tv-icon" aria-hidden />
        </button>
      </div>
      {detail && <strong>{detail.title}</strong>}
    </div>
  </aside>
);
