import { isDuration, isDurationUnit } from '#web/features/task-publish/form/validateForm.ts';
import type { PublishSession } from '#web/features/task-publish/publishRecords.ts';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { formOfDraft, formOfSession, isSameForm } from '#web/features/task-publish/taskForm.ts';
import { isPositiveMoney } from '#web/shared/format/money.ts';

/** What the account still lacks before the service can plan the task by itself. */
export function accountFormMissing({ createForm: form }: PublishSession): readonly string[] {
  const hasDuration = form !== undefined && isDuration(form.durationValue) && isDurationUnit(form.durationUnit);
  const items: readonly (readonly [isThere: boolean, item: string])[] = [
    [Boolean(form?.title.trim()), '任务名称'],
    [Boolean(form?.goal.trim()), '任务需求'],
    [isPositiveMoney(form?.budget ?? ''), '正数预算'],
    [Boolean(form?.deadline.trim()) || hasDuration, '截止日期或有效工期'],
  ];
  return items.filter(([isThere]) => !isThere).map(([, item]) => item);
}

/** Whether the account holds all that stands in the form. What it holds is what will be published. */
export function isSavedToAccount(draft: TaskPublishDraft, session: PublishSession): boolean {
  const form = formOfDraft(draft);
  return isSameForm(form, formOfSession(session, form));
}
