import type { User } from '#local-service/core/users.ts';
import type { Attachment } from '#local-service/families/files.ts';

/** What a publisher has written of a task so far, and what the assistant made of it. Each user has one that is active. */
export interface PublishSession {
  readonly id: bigint;
  readonly owner: User;
  /** Rises with every write that changes what the publisher has seen. */
  revision: number;
  taskId?: bigint;
  launch?: Readonly<Record<string, unknown>>;
  form: CreateForm;
  plan?: SolutionPlan;
  nodes: readonly NodeDraft[];
  readonly files: SessionFile[];
  readonly messages: SessionMessage[];
}

/** The task's fields, as the client sends them and reads them back. */
export interface CreateForm {
  readonly title: string;
  readonly goal: string;
  /** In yuan, word for word as it was typed. */
  readonly budget: string;
  readonly deadline: string;
  readonly criteria: string;
  readonly intensityLevel: string;
  readonly skippedFields: string;
  readonly durationValue: number | null;
  readonly durationUnit: string | null;
  readonly [field: string]: unknown;
}

export const blankForm: CreateForm = {
  title: '',
  goal: '',
  budget: '',
  deadline: '',
  criteria: '',
  priority: 'normal',
  intensityLevel: '',
  minHealthScore: 60,
  attachmentUrls: [],
  fromManualLaunch: false,
  skippedFields: '',
  durationValue: null,
  durationUnit: null,
  difficultyLevel: 'medium',
  publicRemark: null,
  clientMemo: null,
};

export interface SolutionPlan {
  readonly planMarkdown: string;
  readonly humanConfirmationStatus: 'pending' | 'revision_requested' | 'confirmed';
  readonly [suggestion: string]: unknown;
}

/** A node as its publisher has written it, field for field. */
export interface NodeDraft {
  readonly draftNodeId: bigint;
  readonly [field: string]: unknown;
}

export interface SessionFile {
  readonly attachment: Attachment;
  status: 'processing' | 'ready' | 'rejected';
}

export interface SessionMessage {
  readonly id: bigint;
  readonly messageRole: 'user' | 'assistant';
  readonly messageType: string;
  readonly content: string;
  readonly nextQuestion?: string;
}

export const filePath = ({ attachment }: SessionFile) => `/app-api/vizid/app/task/publish-flow/attachment/${attachment.id}/download`;

export const fileRow = (session: PublishSession, file: SessionFile) => ({
  resourceId: file.attachment.id,
  sessionId: session.id,
  name: file.attachment.name,
  size: file.attachment.bytes.byteLength,
  status: file.status,
  url: filePath(file),
});
