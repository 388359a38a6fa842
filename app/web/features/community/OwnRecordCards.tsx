/*
 * Draws the viewer's own comments and reports, with the wording of their states taken from
 * communityRules. A comment can be deleted: the viewer confirms, the controller of that card runs
 * the request, and only a success shows the toast and takes the row out of the list. A report is
 * only shown and has no actions.
 */
import { useState } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { clampText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { createCommunityActions } from './communityActions.ts';
import type { CommunityComment, CommunityReport } from './communityRecords.ts';
import { commentReviewView, reportRowView, toneLooks } from './communityRules.ts';
import { Feedback } from './Feedback.tsx';
import { confirmDeletion, deleteOwnComment } from './ownComments.ts';

interface MyCommentCardProps {
  readonly comment: CommunityComment;
  /**
   * Called only once the deletion has succeeded; the list then drops the entry.
   */
  readonly onRemoved: (commentId: string) => void;
}

/** A comment of the viewer's, wherever it stands. */
export function MyCommentCard({ comment, onRemoved }: MyCommentCardProps) {
  const translate = useTranslate();
  // One for each card, so deleting one comment does not disable the buttons of the others.
  const [actions] = useState(createCommunityActions);
  const { busy, feedback } = useController(actions);
  const { state, postExcerpt, postNote, reason, hiddenNote } = commentReviewView(comment);
  const { id } = comment;
  async function remove() {
    // Asked before perform, so the card is not busy while the question stands, and a refusal
    // leaves no trace.
    if (!(await confirmDeletion())) return;
    // The answer of the service is replaced by an empty text because the toast reports success.
    // After a failure isDone is false, and the card stays with its error and can be tried again.
    const isDone = await actions.perform('delete', () => deleteOwnComment(id).then(() => ''), '删除评论失败，请稍后重试');
    if (!isDone) return;
    // This card goes with the comment, and could not say so.
    showToast('评论已删除', 'success');
    // Last, since it can take this card off the page.
    onRemoved(id);
  }
  // Without an id the footer is left out, and the delete button with it. The text is cut at 260
  // characters for reading, but at 30 where it only tells the button's subject.
  return (
    <article className="tv-panel tv-post">
      <UserAvatar src="" name={translate('评')} className="is-large" />
      <header>
        <strong>{`${translate('评论于')}「${postExcerpt}」`}</strong>
        <small>{translate(postNote || '原帖公开中')}</small>
        <span className={`tv-tag ${toneLooks[state.tone]}`}>{translate(state.text)}</span>
      </header>
      <div className="tv-prose">
        <p>{clampText(comment.content, translate('评论正文为空。'), 260)}</p>
      </div>
      {id && (
        <footer className="tv-buttons">
          <CommandButton
            look="is-small is-danger"
            text={busy ? '正在删除…' : '删除评论'}
            subject={clampText(comment.content, '', 30)}
            disabled={busy !== ''}
            track="pages/CommunityPage.remove"
            onPress={remove}
          />
          <Feedback feedback={feedback} />
        </footer>
      )}
      {(reason || hiddenNote) && (
        <div className="tv-stack">
          {reason && <p className="tv-error">{reason}</p>}
          {hiddenNote && <p className="tv-hint">{translate(hiddenNote)}</p>}
        </div>
      )}
    </article>
  );
}

/** What the viewer has reported, and what the platform says to it. */
export function MyReportCard({ report }: { readonly report: CommunityReport }) {
  const translate = useTranslate();
  // The title, reason and state come ready to show. An empty reply leaves out the quotation, so
  // the platform's label never stands alone.
  const { title, reasonText, state, reply } = reportRowView(report);
  return (
    <article className="tv-panel tv-post">
      <UserAvatar src="" name={translate('举')} className="is-large" />
      <header>
        <strong>{title}</strong>
        <small>{report.time || translate('时间未返回')}</small>
        <span className={`tv-tag ${toneLooks[state.tone]}`}>{translate(state.text)}</span>
      </header>
      <div className="tv-prose">
        <p>{reasonText}</p>
        {reply && <blockquote>{`${translate('平台说明：')}${reply}`}</blockquote>}
      </div>
    </article>
  );
}
