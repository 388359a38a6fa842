import type { BusinessId } from '#web/shared/api/businessId.ts';
import { isAsSent } from '#web/shared/commands/isAsSent.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { ratingArchiveApi, type TaskArchive, type TaskCompletion } from './ratingArchiveApi.ts';

export interface RatingDraft {
  readonly rating: number;
  readonly content: string;
  readonly tags: readonly string[];
}

export interface ClosedTask {
  readonly completion: TaskCompletion;
  /** Present once the user has asked for it. */
  readonly archive?: TaskArchive | undefined;
  /** Why it could not be read. */
  readonly archiveError: string;
}

export const ratingTags = ['沟通顺畅', '交付及时', '质量优秀', '专业可靠', '超出预期', '响应待提升'];
export const mostTags = 5;
export const shortestRating = 5;
export const longestRating = 500;

export const ratingCommand = (targetKey: string) => `rating:${targetKey}`;

/** After the end of a task both sides rate each other, once, and either seals the task for good. Neither moves money. */
export function createRatingArchiveController(taskId: BusinessId) {
  let showsArchive = false;
  const controller = createRecordController<ClosedTask>({
    async read(signal) {
      if (!taskId) throw new Error('任务 ID 缺失，无法读取评价与归档状态。');
      const completion = await ratingArchiveApi.getCompletion(taskId, { signal });
      if (!showsArchive) return { completion, archiveError: '' };
      return ratingArchiveApi.getArchive(taskId, { signal }).then(
        (archive) => ({ completion, archive, archiveError: '' }),
        // The ratings are there all the same.
        (failure) => ({ completion, archiveError: failureText(failure, '归档快照加载失败') }),
      );
    },
    fallback: '任务完成读模加载失败',
  });

  const readArchive = () => {
    showsArchive = true;
    return controller.refresh();
  };

  return {
    ...controller,
    readArchive,

    /** `onTaken`: the rating need not be written again. */
    async rate(targetKey: string, draft: RatingDraft, onTaken: () => void): Promise<void> {
      const name = ratingCommand(targetKey);
      const content = draft.content.trim();
      if (content.length < shortestRating) return controller.showProblem(name, `评价内容至少填写 ${shortestRating} 个字符。`);
      const said = { rating: draft.rating, content, tags: draft.tags };
      const body = { targetKey, ...said };
      await controller.perform({
        name,
        content: body,
        send: (requestId) => ratingArchiveApi.submitRating(taskId, body, requestId),
        async find() {
          const { targets } = await ratingArchiveApi.getCompletion(taskId);
          const review = targets.find(({ key }) => key === targetKey)?.review;
          return isAsSent(said, review && { ...review, rating: review.stars }) ? { isReplay: false } : undefined;
        },
        done({ isReplay }) {
          onTaken();
          return isReplay ? '服务端已回放同一评价回执，没有写入重复评价。' : '评价已写入不可变事实，后续不可修改或覆盖。';
        },
        refused: '评价提交失败',
        unconfirmed: () => '评价结果未确认；再次提交不会重复评价。',
        // Another window may have rated them. That stands, and the page shows it.
        rereads: ['done', 'refused', 'unconfirmed'],
      });
    },

    async archive(): Promise<void> {
      if (!controller.getState().data?.completion.archiveAllowed) return;
      await controller.perform({
        name: 'archive',
        content: null,
        send: (requestId) => ratingArchiveApi.archive(taskId, requestId),
        find: async () => ((await ratingArchiveApi.getCompletion(taskId)).archived ? { isReplay: false } : undefined),
        done({ isReplay }) {
          showsArchive = true;
          return isReplay
            ? '已返回原不可变归档快照；未重复归档，也未产生资金动作。'
            : '任务交付、验收、结算和证据引用已封存；本操作资金变化为 ¥0。';
        },
        refused: '任务归档失败',
        unconfirmed: () => '归档结果未确认；再次归档不会重复执行。',
      });
    },
  };
}

/** Choosing a tag again takes it back. */
export const toggleTag = (tags: readonly string[], tag: string): readonly string[] =>
  tags.includes(tag) ? tags.filter((chosen) => chosen !== tag) : [...tags, tag];
