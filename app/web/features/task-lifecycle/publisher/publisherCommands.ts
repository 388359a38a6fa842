import type { BusinessId } from '#web/shared/api/businessId.ts';

/** What the panels of a task's publisher share: one command at a time, and what became of the last one. */
export interface PublisherCommands {
  readonly busy: boolean;
  readonly error: string;
  readonly notice: string;
  /** The form that changes an approved task is open. */
  readonly isEditing: boolean;
  /** The task was cancelled: only this is left to show. */
  readonly cancelled?: CancelReceipt;
}

export interface CancelReceipt {
  readonly refunded: boolean;
  readonly voidedPaymentOrderIds: readonly BusinessId[];
}

/** Reads the task again, with the loading view or behind what is on screen. */
interface TaskReader {
  load(): Promise<void>;
  reload(): Promise<void>;
}

const idle: PublisherCommands = { busy: false, error: '', notice: '', isEditing: false };

/** Not built yet: cancels, closes, lists and edits the task. */
export const usePublisherCommands = (_taskId: BusinessId, _task: TaskReader): PublisherCommands => idle;
