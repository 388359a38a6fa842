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

/** The faults that are left once these fields were changed. Those that belong to no field go too: they were said of an earlier state. */
export const faultsBeside = (faults: readonly Fault[], changes: object, nodeId?: string): readonly Fault[] =>
  faults.filter((fault) => fault.field !== undefined && !(fault.field in changes && fault.nodeId === nodeId));
