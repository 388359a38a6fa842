import type { TaskPublishDraft, TaskPublishDraftNode } from './taskDraft.ts';

/** What has to be mended before the task can go on. */
export interface Fault {
  readonly text: string;
  /** The field to which it belongs: one of the task, or of the node that is named. */
  readonly field?: keyof TaskPublishDraft | keyof TaskPublishDraftNode;
  readonly nodeId?: string;
}

/** What stands below a field. */
export const faultOf = (faults: readonly Fault[], field: Fault['field'], nodeId?: string): string | undefined =>
  faults.find((fault) => fault.field === field && fault.nodeId === nodeId)?.text;

/** What is left of them once these fields were changed. What belongs to no field was said of something that is another by now. */
export const faultsBeside = (faults: readonly Fault[], changes: object, nodeId?: string): readonly Fault[] =>
  faults.filter((fault) => fault.field !== undefined && !(fault.field in changes && fault.nodeId === nodeId));
