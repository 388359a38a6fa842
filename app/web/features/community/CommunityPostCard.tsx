/*
 * Shows one post as a card, with its reactions, its comments, a way to report it and the buttons
 * its author has for it. Each mounted card makes one action controller, and the card and
 * OwnerActions both listen to it, so a running action blocks the reactions and the author's
 * buttons together. The card keeps no copy of the post: changes go to the list through onChanged
 * and onRemoved, and come back as a new post. The comment thread is made when it is first asked
 * for, and outlives the closing of its view.
 */
import { Bookmark, ChevronRight, MessageCircle, ThumbsUp } from 'lucide-react';
import { useState } from 'react';
import { Link, useNavigate } from 'react-router';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useOpenerState } from '#web/shared/navigation/returnPoint.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { CommunityCommentThread } from './CommunityCommentThread.tsx';
import { CommunityPostContent } from './CommunityPostContent.tsx';
import { CommunityReportControl } from './CommunityReportControl.tsx';
import { type CommentThread, createCommentThread } from './commentThread.ts';
import type { CommunityPost, CommunityPostEmbed } from './communityRecords.ts';
import { communityPostPermissions, hiddenNotice, postStateView, subjectOf, toneLooks } from './communityRules.ts';
import { Feedback } from './Feedback.tsx';
import { createPostActions } from './postActions.ts';

/**
 * Goes before each tracking name the card writes itself; the report control and the comment thread
 * bring their own.
 */
const track = 'pages/CommunityPage';

interface PostCardProps {
  /**
   * Its id may be empty. Then both reactions are disabled, the comment count is plain text, and
   * the report control and the author's buttons are left out.
   */
  readonly post: CommunityPost;
  /** Among the posts of everybody, not in the author's own list. */
  readonly isInFeed: boolean;
  /** Rises when the list around it is read anew. */
  readonly refreshes: number;
  /**
   * Whoever passes this has to hand the changed post back as `post`, or the card goes on showing
   * the old one.
   */
  readonly onChanged: (post: CommunityPost) => void;
  readonly onRemoved: (postId: string) => void;
}

/** A post, with what its reader may do with it and the comments under it. */
export function CommunityPostCard({ post, isInFeed, refreshes, onChanged, onRemoved }: PostCardProps) {
  const translate = useTranslate();
  const viewerId = useCurrentUserId();
  // The initializer's result is kept while the card is mounted, so the controller holds the
  // callbacks of the first render and later ones do not reach it. They must therefore rest on
  // something that stays the same, as the list in CommunityView does.
  const [actions] = useState(() => createPostActions({ onChanged, onRemoved }));
  // An empty busy means that nothing runs; otherwise it names the action. With 'like', both
  // reactions are disabled but only the like button says that it is being submitted.
  const { busy, feedback } = useController(actions);
  // It stays once it was opened: a comment that is on its way goes on while the thread is closed.
  const [thread, setThread] = useState<CommentThread>();
  // Kept apart from the thread, so closing only takes the view away and the next opening finds the
  // same thread.
  const [isThreadOpen, setThreadOpen] = useState(false);

  const { id, author, time, content, media, embeds, commentCount } = post;
  const name = author.name || '社区用户';
  // Worked out for every reader, but the tag made from it is shown only on the viewer's own posts.
  const state = postStateView(post, isInFeed);
  // Asked again at each render, so a new status or another viewer changes the buttons without any
  // state to reset.
  const { own, canInteract, canReport } = communityPostPermissions(post, viewerId);
  // When the reader may no longer interact, the thread disappears although isThreadOpen stays
  // true; it is there again once they may.
  const isOpen = canInteract && isThreadOpen;
  // The warning is for the author's own list. A post with reportHidden that is not published gets
  // none, and neither does any post in the feed.
  const isHidden = !isInFeed && post.status === 'published' && post.reportHidden;
  // A reason still attached to a post with another status is not shown, and readers other than the
  // author do not get it at all. The empty string keeps the block under the footer from opening
  // for it.
  const rejectReason = own && ['draft', 'rejected'].includes(post.status) ? post.rejectReason : '';
  const openThread = () => {
    // Made at the first press only, so cards whose comments stay closed cost no thread. The
    // callback has the post read again through the card's own actions, which is how the count on
    // the button can follow the thread.
    if (!thread) setThread(createCommentThread(id, () => actions.refresh(id)));
    setThreadOpen(!isThreadOpen);
  };
  const comments = `${commentCount}${translate('条评论')}`;
  // Many cards have buttons with the same words. This goes with them as their description, so that
  // a screen reader can tell which post a button belongs to.
  const about = subjectOf(name, content);

  return (
    <article className="tv-panel tv-post">
      <UserAvatar src={author.avatar} name={name} className="is-large" />
      <header>
        <strong>{name}</strong>
        <small>{time || translate('时间未返回')}</small>
        {own && <span className={`tv-tag ${toneLooks[state.tone]}`}>{translate(state.text)}</span>}
      </header>
      <CommunityPostContent content={content} media={media} showEmpty={media.length + embeds.length === 0} />
      {embeds.length > 0 && <PostEmbeds embeds={embeds} />}
      <footer className="tv-buttons">
        <button
          type="button"
          className="tv-button is-quiet is-small"
          aria-description={about}
          aria-pressed={post.liked}
          disabled={!id || !canInteract || busy !== ''}
          data-track={`${track}.react`}
          onClick={() => actions.react(post, 'like')}
        >
          <ThumbsUp className="tv-icon is-small" aria-hidden />
          {busy === 'like' ? translate('提交中…') : `${translate(post.liked ? '已赞' : '赞')}（${post.likeCount}）`}
        </button>
        <button
          type="button"
          className="tv-button is-quiet is-small"
          aria-description={about}
          aria-pressed={post.favorited}
          disabled={!id || !canInteract || busy !== ''}
          data-track={`${track}.react.2`}
          onClick={() => actions.react(post, 'favorite')}
        >
          <Bookmark className="tv-icon is-small" aria-hidden />
          {translate(busy === 'favorite' ? '提交中…' : post.favorited ? '已收藏' : '收藏')}
        </button>
        {id && canInteract ? (
          <button
            type="button"
            className="tv-button is-quiet is-small"
            aria-description={about}
            aria-expanded={isOpen}
            data-track={`${track}.setCommentsOpen`}
            onClick={openThread}
          >
            <MessageCircle className="tv-icon is-small" aria-hidden />
            {comments}
          </button>
        ) : (
          <small className="tv-muted">{comments}</small>
        )}
        {!isInFeed && <OwnerActions post={post} subject={about} viewerId={viewerId} actions={actions} />}
        {isInFeed && id && canReport && <CommunityReportControl type="post" id={id} about={about} onHidden={() => onRemoved(id)} />}
      </footer>
      {(feedback || rejectReason || isHidden || isOpen) && (
        <div className="tv-stack">
          <Feedback feedback={feedback} />
          <Notice tone="error" text={rejectReason && `${translate('驳回原因：')}${rejectReason}`} />
          <Notice tone="warning" text={isHidden ? translate(hiddenNotice) : ''} />
          {isOpen && thread && <CommunityCommentThread thread={thread} refreshes={refreshes} />}
        </div>
      )}
    </article>
  );
}

/**
 * Lists what the post refers to, each as a link within the app. The `to` of an embed is used as it
 * comes, and its key has to be unique within the post.
 */
function PostEmbeds({ embeds }: { readonly embeds: readonly CommunityPostEmbed[] }) {
  const translate = useTranslate();
  // Travels as router state with every link here, so the page that opens is told where the reader
  // came from.
  const opener = useOpenerState();
  return (
    <div className="community-embeds">
      {embeds.map(({ key, kindText, title, meta, to }) => (
        <Link key={key} className="tv-row tv-well" to={to} state={opener} data-track={`${track}.Link`}>
          <div className="tv-row-main">
            <strong>
              <span className="tv-tag">{translate(kindText)}</span> {title}
            </strong>
            {meta && <small>{meta}</small>}
          </div>
          <span className="tv-row-end">
            <ChevronRight className="tv-icon is-small" aria-hidden />
          </span>
        </Link>
      ))}
    </div>
  );
}

interface OwnerActionsProps {
  readonly post: CommunityPost;
  readonly subject: string;
  readonly viewerId: string | null;
  /**
   * This has to be the card's controller and not a second one: a withdrawal would otherwise leave
   * the reactions enabled, and its outcome would not reach the Feedback in the card.
   */
  readonly actions: ReturnType<typeof createPostActions>;
}

/**
 * The author's buttons, rendered only outside the feed. Which of them appear is decided by the
 * permissions alone, and any running action of the card disables them all, a reaction included.
 */
function OwnerActions({ post, subject, viewerId, actions }: OwnerActionsProps) {
  const navigate = useNavigate();
  const { busy } = useController(actions);
  const { canEdit, canWithdraw, canDelete } = communityPostPermissions(post, viewerId);
  // Without an id there is nothing to edit, withdraw or delete. This stands after the hooks
  // because React needs them called in the same order at every render.
  if (!post.id) return null;
  return (
    <>
      {canEdit && (
        <CommandButton
          look="is-small is-soft"
          text={post.status === 'rejected' ? '修改后重新提交' : '继续编辑'}
          subject={subject}
          disabled={busy !== ''}
          track={`${track}.navigate`}
          onPress={() => navigate(`/community/publish?postId=${encodeURIComponent(post.id)}`)}
        />
      )}
      {canWithdraw && (
        <CommandButton
          look="is-small"
          text={busy === 'withdraw' ? '正在撤回…' : '撤回审核'}
          subject={subject}
          disabled={busy !== ''}
          track={`${track}.withdraw`}
          onPress={() => actions.withdraw(post)}
        />
      )}
      {canDelete && (
        <CommandButton
          look="is-small is-danger"
          text={busy === 'delete' ? '正在删除…' : '删除'}
          subject={subject}
          disabled={busy !== ''}
          track={`${track}.remove.2`}
          onPress={() => actions.remove(post)}
        />
      )}
    </>
  );
}
