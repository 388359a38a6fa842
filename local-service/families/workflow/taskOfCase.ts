import type { Core } from '#local-service/core/family.ts';
import { fieldsOf } from '#local-service/core/fields.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import { daysIn, nodesFor, planFor, understand } from '#local-service/families/publish/assistant.ts';
import { blankForm, type CreateForm } from '#local-service/families/publish/records.ts';
import { draftOf, piecesFrom } from '#local-service/families/publish/taskOfSession.ts';
import { stateOf, type Task } from '#local-service/families/tasks/records.ts';
import { tasks } from '#local-service/families/tasks/tasks.ts';
import { missingField, type WorkflowCase } from './records.ts';

/** The assistant understands a bare answer by the name of what it was asked for. */
const prefixes: Readonly<Record<string, string>> = { budget: '预算：', duration_days: '工期：', criteria: '验收标准：' };

export function taskFieldsIn(text: string, one: WorkflowCase): Readonly<Record<string, unknown>> {
  const form = formOf(one);
  const changes = understand((prefixes[missingField(one) ?? ''] ?? '') + text, form);
  const { title, goal, budget, criteria, durationValue } = changes;
  const fields = { title, goal, budget, criteria, duration_days: durationValue && daysIn({ ...form, ...changes }) };
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value));
}

/** The plan and its nodes, with what a case may hold of them. */
export function taskPlanFor(one: WorkflowCase) {
  const form = formOf(one);
  return {
    plan_markdown: planFor(form, []),
    nodes: nodesFor(form, () => 0n).map(({ draftNodeId: _id, sourceStage: _stage, ...node }) => node),
  };
}

/** Brings the case to the platform as a task, which goes into the review like any other. */
export function publishTask(one: WorkflowCase, { newId, users, family }: Core): Task {
  const { add, course } = family(tasks);
  const { mode, visibility, invitees, revision_limit: revisionLimit, nodes } = one.fields;
  if (mode === 'private_project') refuse(422, '内部项目不经审核，请改为市场任务后提交', 422);
  const form = formOf(one);
  const task = add(draftOf({ form, owner: found(users.get(one.ownerId), '用户不存在') }));
  task.publishing = {
    visibility: visibility === 'private' ? 'private' : 'market',
    invited: Array.isArray(invitees) ? invitees.join(',') : '',
    revisionLimit: Number(revisionLimit ?? 2),
  };
  if (Array.isArray(nodes) && nodes.length > 0) {
    Object.assign(task, { claimStrategy: 'by_node', pieces: piecesFrom(nodes.map(fieldsOf), daysIn(form), newId) });
  }
  course.submitForReview(task);
  return task;
}

const phases: Readonly<Record<string, string>> = {
  pending_publish_review: 'review',
  human_editing: 'requires_review',
  pending_escrow: 'funding',
  escrow_paid: 'matching',
  in_progress: 'execution',
  reviewing: 'acceptance',
  pending_acceptance: 'acceptance',
  arbitration: 'requires_review',
  settling: 'closed',
  accepted: 'closed',
  completed_with_dispute: 'closed',
  cancelled: 'cancelled',
  closed: 'cancelled',
  expired: 'cancelled',
};

/** How far the task has come, in the words of a case. */
export const phaseOfTask = (task: Task): string => phases[stateOf(task)] ?? 'unknown';

const formOf = ({ fields }: WorkflowCase): CreateForm => ({
  ...blankForm,
  title: String(fields.title ?? ''),
  goal: String(fields.goal ?? ''),
  budget: String(fields.budget ?? ''),
  criteria: String(fields.criteria ?? ''),
  deadline: String(fields.deadline ?? ''),
  durationValue: Number(fields.duration_days) || null,
  durationUnit: 'day',
});
