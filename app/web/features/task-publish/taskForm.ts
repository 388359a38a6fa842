import { payloadSignature } from '#web/shared/commands/requestKeys.ts';
import { parseMoneyToCents } from '#web/shared/format/money.ts';
import { draftFromPublishSession } from './draftFromSession.ts';
import type { PublishSession } from './publishRecords.ts';
import { createBlankTaskPublishDraft, type TaskPublishDraft } from './taskDraft.ts';

/** The part of the draft that one save writes to the account: neither its plan, nor its nodes, nor who will see it. */
export type TaskForm = Readonly<ReturnType<typeof formOfDraft>>;

export const formOfDraft = (draft: TaskPublishDraft) => ({
  title: draft.title,
  goal: draft.goal,
  inputBody: draft.inputBody ?? '',
  budget: draft.budget,
  criteria: draft.criteria,
  deadline: draft.deadline,
  durationValue: draft.durationValue,
  durationUnit: draft.durationUnit,
  difficulty: draft.difficulty,
  publicRemark: draft.publicRemark,
  privateRemark: draft.privateRemark,
  priority: draft.priority,
  intensityLevel: draft.intensityLevel,
  thinkingDepth: draft.thinkingDepth,
  taskCategoryCode: draft.taskCategoryCode,
  taskCategoryName: draft.taskCategoryName,
  taskTemplateId: draft.taskTemplateId,
  taskTemplateName: draft.taskTemplateName,
  taskTemplateContext: draft.taskTemplateContext,
  skippedFields: draft.skippedFields,
});

/** What the account held when the draft was last compared with it. */
export const seenForm = ({ serverForm }: TaskPublishDraft): TaskForm => formOfDraft({ ...createBlankTaskPublishDraft(), ...serverForm });

/** The form as the account holds it. What an older service does not tell is taken from `assumed`. */
export const formOfSession = (session: PublishSession, assumed: TaskForm): TaskForm =>
  formOfDraft(draftFromPublishSession(session, { ...draftOfForm(assumed), serverSessionId: session.sessionId }, { task: undefined }));

export const draftOfForm = (form: TaskForm): TaskPublishDraft => ({ ...createBlankTaskPublishDraft(), ...form });

/** Whether two forms say the same to the service. */
export const isSameForm = (one: TaskForm, other: TaskForm): boolean => contentOf(one) === contentOf(other);

const contentOf = (form: TaskForm): string =>
  payloadSignature({
    ...Object.fromEntries(Object.entries(form).map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value])),
    inputBody: form.inputBody.trim() || form.goal.trim(),
    budget: parseMoneyToCents(form.budget) ?? form.budget.trim(),
    durationUnit: form.durationValue.trim() && form.durationUnit,
  });
