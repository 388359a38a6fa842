import type { Fact } from '#web/shared/ui/Facts.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import type { TaskPublishDraft } from './taskDraft.ts';

interface TaskProofProps {
  readonly draft: TaskPublishDraft;
  readonly more?: readonly Fact[];
  readonly track: string;
}

/** By which numbers the account knows the task. */
export const TaskProof = ({ draft: { serverTaskId = '', serverSessionId = '' }, more = [], track }: TaskProofProps) => (
  <ProofDetails
    items={[{ label: '任务编号', value: serverTaskId }, { label: '会话编号', value: serverSessionId }, ...more]}
    track={track}
  />
);
