import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { fieldsLike } from '#web/shared/commands/useKeptFields.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** What the publisher of an approved task may still change. Amounts and the number of nodes belong to the payment. */
export interface ApprovedTaskWords {
  readonly title: string;
  readonly description: string;
  readonly acceptanceStandard: string;
  readonly nodes: readonly ApprovedNodeWords[];
}

export interface ApprovedNodeWords {
  readonly nodeId: BusinessId;
  readonly nodeTitle: string;
  readonly expectedOutput: string;
  readonly timeRequirement: string;
}

/** The words as they stand. A node without an id cannot be changed. */
export const wordsOf = ({ title, summary, acceptanceStandard, decomposeDraftNodes }: TaskDetail): ApprovedTaskWords => ({
  title,
  description: summary,
  acceptanceStandard,
  nodes: decomposeDraftNodes
    .filter(({ appNodeId }) => appNodeId !== '')
    .map(({ appNodeId, title: nodeTitle, expectedOutput, timeRequirement }) => ({
      nodeId: appNodeId,
      nodeTitle,
      expectedOutput,
      timeRequirement,
    })),
});

const blankNode: ApprovedNodeWords = { nodeId: '', nodeTitle: '', expectedOutput: '', timeRequirement: '' };
const blankWords: ApprovedTaskWords = { title: '', description: '', acceptanceStandard: '', nodes: [blankNode] };

/** What is being written, and the signature of the words that it was written over. */
export const keptWords = (taskId: BusinessId) =>
  storedRecord('session', `telvaro-fields-v1:${currentUserId()}:approved-words:${taskId}`, fieldsLike({ basis: '', words: blankWords }));
