import { useEffect, useId, useRef } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { CommunityReportControl } from './CommunityReportControl.tsx';
import type { CommentThread } from './commentThread.ts';
import type { CommunityComment } from './communityRecords.ts';
import { commentReviewView, longestComment, subjectOf, toneLooks } from './communityRules.ts';
import { Feedback } from './Feedback.tsx';

const track = 'pages/CommunityPage';
const nameOf = ({ author }: CommunityComment) => author.name || '用户';

interface ThreadProps {
  readonly thread: CommentThread;
}

/** The comments under a post, and the field for one's own. */
export function CommunityCommentThread({ thread, refreshes }: ThreadProps & { readonly refreshes: number }) {
  const translate = useTranslate();
  const { loaded, reading, error } = useController(thread.list);
  const { unapproved } = useController(thread);
  const { feedback } = useController(thread.actions);
  const field = useRef<HTMLTextAreaElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever refreshes the posts sees the comments of now, too.
  useEffect(() => {
    void thread.list.refresh();
    return thread.list.stop;
  }, [thread, refreshes]);

  const answer = (comment: CommunityComment) => {
    thread.replyTo({ id: comment.id, name: nameOf(comment) });
    field.current?.focus();
  };
  const { rows, total, hasMore } = loaded;
  return (
    <section className="tv-well tv-stack" aria-label={translate('评论')}>
      <h3 className="tv-label">{`${translate('评论')}（${total}）`}</h3>
      {reading && rows.length === 0 && <LoadingSkeleton variant="rows" count={2} text="正在读取评论…" />}
      {error && (
        <p className="tv-buttons tv-error" role="alert">
          {translate(error)}
          <CommandButton
            look="is-link is-small"
            text="重新读取"
            track={`${track}.load.3`}
            onPress={rows.length > 0 ? thread.list.more : thread.list.refresh}
          />
        </p>
      )}
      {!reading && !error && rows.length === 0 && <p className="tv-hint">{translate('还没有公开的评论。')}</p>}
      {rows.length > 0 && (
        <ul className="tv-rows">
          {rows.map((comment, position) => (
            <PublicComment
              key={comment.id || position}
              comment={comment}
              answered={rows.find(({ id }) => id && id === comment.parentId)}
              thread={thread}
              onAnswer={() => answer(comment)}
            />
          ))}
        </ul>
      )}
      {hasMore && !error && (
        <div>
          <CommandButton
            look="is-small"
            text={reading ? '正在读取…' : '加载更多评论'}
            disabled={reading !== ''}
            track={`${track}.load.3`}
            onPress={thread.list.more}
          />
        </div>
      )}
      {unapproved.length > 0 && <OwnComments comments={unapproved} thread={thread} />}
      <CommentComposer thread={thread} field={field} />
      <Feedback feedback={feedback} />
    </section>
  );
}

interface PublicCommentProps extends ThreadProps {
  readonly comment: CommunityComment;
  /** The comment that this one answers, when it is among those that were read. */
  readonly answered: CommunityComment | undefined;
  readonly onAnswer: () => void;
}

function PublicComment({ comment, answered, thread, onAnswer }: PublicCommentProps) {
  const translate = useTranslate();
  const { busy } = useController(thread.actions);
  const { id, author, content, liked, likeCount, time } = comment;
  const about = subjectOf(nameOf(comment), content);
  const mine = comment.mine || (author.userId !== '' && author.userId === currentUserId());
  return (
    <li className="tv-post">
      <UserAvatar src={author.avatar} name={nameOf(comment)} className="is-small" />
      <header>
        <strong>
          {nameOf(comment)}
          {answered && (
            <>
              <span className="tv-muted">{` ${translate('回复')} `}</span>
              {nameOf(answered)}
            </>
          )}
        </strong>
        <small>{time}</small>
      </header>
      <div className="tv-prose">
        <p>{content}</p>
      </div>
      {id && (
        <footer className="tv-buttons">
          <CommandButton
            look="is-quiet is-small"
            text="回复"
            subject={about}
            disabled={busy !== ''}
            track={`${track}.setReply`}
            onPress={onAnswer}
          />
          <button
            type="button"
            className="tv-button is-quiet is-small"
            aria-description={about}
            aria-pressed={liked}
            disabled={busy !== ''}
            data-track={`${track}.likeComment`}
            onClick={() => thread.like(comment)}
          >
            {`${translate(liked ? '已赞' : '点赞')} ${likeCount}`}
          </button>
          {mine ? (
            <DeleteButton id={id} subject={about} thread={thread} track={`${track}.removeComment`} />
          ) : (
            <CommunityReportControl type="comment" id={id} about={about} disabled={busy !== ''} onHidden={() => thread.list.remove(id)} />
          )}
        </footer>
      )}
    </li>
  );
}

function DeleteButton({
  id,
  subject,
  thread,
  track,
}: ThreadProps & { readonly id: string; readonly subject: string; readonly track: string }) {
  const { busy } = useController(thread.actions);
  return (
    <CommandButton
      look="is-quiet is-small"
      text={busy === `delete:${id}` ? '正在删除…' : '删除'}
      subject={subject}
      disabled={busy !== ''}
      track={track}
      onPress={() => thread.remove(id)}
    />
  );
}

/** The viewer's comments that wait for the review or have not passed it. */
function OwnComments({ comments, thread }: ThreadProps & { readonly comments: readonly CommunityComment[] }) {
  const translate = useTranslate();
  const heading = useId();
  return (
    <section className="tv-stack" aria-labelledby={heading}>
      <h4 className="tv-label" id={heading}>
        {translate('我的评论 · 仅自己可见')}
      </h4>
      <ul className="tv-rows">
        {comments.map((comment, position) => {
          const { state, reason } = commentReviewView(comment);
          return (
            <li key={comment.id || position} className="tv-post">
              <header>
                <small>{comment.time}</small>
                <span className={`tv-tag ${toneLooks[state.tone]}`}>{translate(state.text)}</span>
              </header>
              <div className="tv-prose">
                <p>{comment.content}</p>
                {reason && <p className="tv-error">{reason}</p>}
              </div>
              {comment.id && (
                <footer className="tv-buttons">
                  <DeleteButton
                    id={comment.id}
                    subject={subjectOf(nameOf(comment), comment.content)}
                    thread={thread}
                    track={`${track}.removeComment.2`}
                  />
                </footer>
              )}
            </li>
          );
        })}
      </ul>
    </section>
  );
}

interface ComposerProps extends ThreadProps {
  readonly field: React.RefObject<HTMLTextAreaElement | null>;
}

function CommentComposer({ thread, field }: ComposerProps) {
  const translate = useTranslate();
  const { draft } = useController(thread);
  const { busy } = useController(thread.actions);
  const { text, replyTo } = draft;
  const isSubmitting = busy === 'comment';
  const length = text.trim().length;
  const label = replyTo ? `${translate('回复')} ${replyTo.name}` : translate('写下你的想法');
  return (
    <form
      className="tv-field"
      onSubmit={(event) => {
        event.preventDefault();
        void thread.submit();
      }}
    >
      {replyTo && (
        <span className="tv-field-foot">
          <span>{label}</span>
          <CommandButton
            look="is-link is-small"
            text="取消回复"
            disabled={isSubmitting}
            track={`${track}.setReply.2`}
            onPress={() => {
              thread.replyTo(undefined);
              field.current?.focus();
            }}
          />
        </span>
      )}
      <textarea
        ref={field}
        className="tv-input"
        rows={2}
        maxLength={longestComment}
        aria-label={label}
        placeholder={replyTo ? label : translate('写下你的想法…')}
        value={text}
        disabled={isSubmitting}
        data-track={`${track}.textarea`}
        onChange={({ target }) => thread.write(target.value)}
      />
      <span className="tv-field-foot">
        <span className="tv-hint">{`${translate('评论经人工审核后公开')} · ${length}/${longestComment}`}</span>
        <CommandButton
          look="is-soft is-small"
          text="提交评论"
          busyText="提交中…"
          isBusy={isSubmitting}
          disabled={busy !== '' || length === 0}
          track={`${track}.submit`}
        />
      </span>
    </form>
  );
}
