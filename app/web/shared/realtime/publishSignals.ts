import type { BusinessId } from '#web/shared/api/businessId.ts';
import type { RealtimeType } from './frames.ts';
import { subscribeRealtime } from './subscribeRealtime.ts';

const subjects = ['sessionId', 'taskId', 'capabilityId', 'postId'] as const;

interface PublishWatch {
  /** What the page shows now. A signal counts when it names one of these. */
  readonly shown: () => { readonly [Subject in (typeof subjects)[number]]?: BusinessId | undefined };
  /** The kinds of business that count; a signal that names none counts too. */
  readonly bizTypes?: readonly string[];
  readonly on: { readonly [Type in Extract<RealtimeType, `publish.${string}`>]?: () => void };
}

/** Follows what the service does with the thing that is being published on this page. Returns its stop. */
export function watchPublishSignals({ shown, bizTypes, on }: PublishWatch): () => void {
  const actions: { readonly [Type in RealtimeType]?: () => void } = on;
  return subscribeRealtime((signal) => {
    const ids = shown();
    if (bizTypes && signal.bizType && !bizTypes.includes(signal.bizType)) return;
    if (subjects.some((subject) => signal[subject] && signal[subject] === ids[subject])) actions[signal.type]?.();
  });
}
