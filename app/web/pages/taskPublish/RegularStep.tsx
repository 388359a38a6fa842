import type { DraftSession } from '#web/features/task-publish/entry/draftSession.ts';
import type { PublishStepProps } from '#web/features/task-publish/entry/publishPage.ts';

export const RegularStep = (_: PublishStepProps & { readonly session: DraftSession }) => <p className="tv-empty">RegularStep</p>;
