import { useEffect, useEffectEvent } from 'react';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';

const reviewMs = 15_000;
/** As long as a timer can be. */
const neverMs = 2 ** 31 - 1;

/** Reads again whenever the user comes back to the page, and every now and then while the task is under review. */
export function useReviewPoll(workflowState: string, reread: () => unknown): void {
  const tick = useEffectEvent(reread);
  useEffect(() => {
    if (!workflowState) return;
    const everyMs = workflowState === 'pending_publish_review' ? reviewMs : neverMs;
    return pollWhileVisible({ everyMs, onFocus: true, tick: () => tick() });
  }, [workflowState]);
}
