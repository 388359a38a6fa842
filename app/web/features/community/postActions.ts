import { RequestError } from '#web/shared/api/requestError.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { createRequestKeys } from '#web/shared/commands/requestKeys.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { createCommunityActions } from './communityActions.ts';
import { communityApi } from './communityApi.ts';
import type { CommunityPost } from './communityRecords.ts';

interface PostActionParts {
  /** The post as it was read after an action. */
  readonly onChanged: (post: CommunityPost) => void;
  readonly onRemoved: (postId: string) => void;
}

const reactions = {
  like: { field: 'liked', done: '已点赞', undone: '已取消点赞' },
  favorite: { field: 'favorited', done: '已收藏', undone: '已取消收藏' },
} as const;

/** What a reader does with a post, and its author with their own. Only reading the post again tells whether it is done. */
export function createPostActions({ onChanged, onRemoved }: PostActionParts) {
  const { getState, subscribe, perform } = createCommunityActions();
  // One reaction may wait for its outcome: the same again is sent under the same id.
  const keys = createRequestKeys();

  return {
    getState,
    subscribe,

    react: (post: CommunityPost, type: keyof typeof reactions) =>
      perform(
        type,
        async (alive) => {
          const { field, done, undone } = reactions[type];
          const target = !post[field];
          const requestId = keys.keyFor(`${type}:${post.id}:${target}`);
          const isReached = (read: CommunityPost) => read[field] === target;
          let read = await communityApi.getCommunityPost(post.id);
          if (!alive()) return '';
          // The service only knows how to turn it round.
          if (!isReached(read)) {
            read = await confirmWrite({
              send: () => communityApi.toggleCommunityReaction(post.id, type, requestId),
              readBack: () => communityApi.getCommunityPost(post.id),
              confirms: isReached,
              mismatchText: '操作回执尚未确认，请刷新核对后重试',
            });
          }
          keys.drop();
          if (alive()) onChanged(read);
          return target ? done : undone;
        },
        '操作失败，请重试',
      ),

    /** The count of its comments has changed. That is worth no message when it cannot be read. */
    refresh: (postId: string) => void communityApi.getCommunityPost(postId).then(onChanged, () => undefined),

    async withdraw(post: CommunityPost) {
      if (!(await businessDialog.confirm('撤回后回到草稿，审核记录保留，可修改后重新提交。确认撤回审核吗？'))) return;
      await perform(
        'withdraw',
        async (alive) => {
          const { status, version } = await communityApi.getCommunityPost(post.id);
          if (!alive()) return '';
          if (status !== 'pending_review' || version !== post.version) throw new Error('帖子状态已变化，请刷新后再操作');
          const read = await confirmWrite({
            send: () => communityApi.withdrawCommunityPost(post.id, version),
            readBack: () => communityApi.getCommunityPost(post.id),
            confirms: (now) => now.status === 'draft',
            mismatchText: '撤回状态尚未确认，请刷新核对',
          });
          if (alive()) onChanged(read);
          return '已撤回，可修改后重新提交';
        },
        '撤回审核失败，请稍后重试',
      );
    },

    async remove(post: CommunityPost) {
      const question = '删除后不能恢复，审核中的帖子会先撤回再删除。确认删除这篇帖子吗？';
      if (!(await businessDialog.confirm(question, '删除帖子'))) return;
      const isDone = await perform(
        'delete',
        async () => {
          await confirmWrite({
            send: () => communityApi.deleteCommunityPost(post.id, post.version),
            readBack: () => readWhetherGone(post.id),
            confirms: (isGone) => isGone,
            isOnce: true,
            mismatchText: '删除状态尚未确认，请刷新核对',
          });
          return '';
        },
        '删除帖子失败，请稍后重试',
      );
      if (!isDone) return;
      // Its card goes with the post, and could not say so.
      showToast('帖子已删除', 'success');
      onRemoved(post.id);
    },
  };
}

/** The service shows nobody a post that is gone, its author included. */
async function readWhetherGone(postId: string): Promise<boolean> {
  try {
    await communityApi.getCommunityPost(postId);
    return false;
  } catch (failure) {
    if (failure instanceof RequestError && failure.code !== undefined && /不存在|无权/.test(failure.message)) return true;
    throw new Error('删除结果尚未确认，请刷新核对');
  }
}
