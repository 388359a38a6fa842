import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { communityPublishApi as api } from './communityPublishApi.ts';
import { labelIn, postStatusLabels, track } from './labels.ts';
import { PostMediaList } from './PostMediaList.tsx';
import { ReviewList } from './PostSettings.tsx';
import { ReadState } from './ReadState.tsx';

interface PostDetailDialogProps {
  readonly postId: BusinessId;
  readonly onClose: () => void;
}

/** A post of the author's that cannot be changed now. */
export function PostDetailDialog({ postId, onClose }: PostDetailDialogProps) {
  const translate = useTranslate();
  const reading = useLatestRead((signal) => api.getPostDetail(postId, signal), [postId], {
    fallback: '读取帖子失败',
  });
  const post = reading.data;
  return (
    <ModalDialog open label={translate('帖子详情')} cancelOnBackdrop onCancel={onClose}>
      <DialogHead title={translate('帖子详情')} closeLabel={translate('关闭帖子详情')} track={`${track}.onClose`} onClose={onClose}>
        {post && translate(labelIn(postStatusLabels, post.status))}
      </DialogHead>
      <div className="tv-dialog-body">
        <ReadState of={reading} />
        {post && (
          <>
            <p className={post.content ? 'tv-lines' : 'tv-muted'}>{post.content || translate('暂无正文')}</p>
            <PostMediaList urls={post.mediaUrls} />
            {post.rejectReason && (
              <p className="tv-error">
                {translate('退回原因：')}
                {post.rejectReason}
              </p>
            )}
            {post.reviews.length > 0 && <ReviewList reviews={post.reviews} />}
          </>
        )}
      </div>
    </ModalDialog>
  );
}
