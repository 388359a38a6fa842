import { useEffect, useEffectEvent } from 'react';
import type { PublishTask } from '#web/features/task-publish/publishTask.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { watchPublishSignals } from '#web/shared/realtime/publishSignals.ts';

const everyMs = 15_000;

/** Reads again whenever the user comes back to the page, and every now and then while the task is under review. */
export function useReviewPoll(workflowState: string, reread: () => unknown): void {
  const tick = useEffectEvent(reread);
  useEffect(() => {
    if (!workflowState) return;
    return pollWhileVisible({ ...(workflowState === 'pending_publish_review' && { everyMs }), onFocus: true, tick: () => tick() });
  }, [workflowState]);
}

/** Where a task stands in its reviews, to be compared. */
export const standingOf = ({ state, publishReviewStatus, latestReview }: PublishTask): string =>
  [state, publishReviewStatus, latestReview?.id, latestReview?.reviewStatus].join();

/** Tells it each time a reading shows something new, so that what stands beside it follows. */
export function useStandingTold(task: PublishTask | undefined, onStanding: ((standing: string) => void) | undefined): void {
  const tell = useEffectEvent((standing: string) => onStanding?.(standing));
  const standing = task && standingOf(task);
  useEffect(() => {
    if (standing) tell(standing);
  }, [standing]);
}

/** Reads again as soon as the service says that it has planned or reviewed the task. */
export function useReviewSignals(taskId: BusinessId | '', reread: () => Promise<unknown>): void {
  const read = useEffectEvent(() => void reread().catch(() => {}));
  useEffect(() => {
    const act = () => read();
    return watchPublishSignals({
      shown: () => ({ taskId: taskId || undefined }),
      on: { 'publish.generation_stage': act, 'publish.review_changed': act },
    });
  }, [taskId]);
}
