import { isFieldSkipped } from '#web/features/task-publish/taskDraft.ts';
import {
  AdvancedSettings,
  BudgetField,
  DifficultyRadios,
  type DraftFieldsProps,
  DurationField,
  SkipCheckbox,
  TaskText,
} from './fields.tsx';

interface TaskFormProps extends DraftFieldsProps {
  readonly maySkip: boolean;
}

/** What the task is, field by field. */
export function TaskForm({ maySkip, ...form }: TaskFormProps) {
  return (
    <div className="tv-formgrid">
      <div>
        <TaskText {...form} name="title" required placeholder="简要说明需要完成的任务" counted track="input.5" />
        <TaskText {...form} name="goal" required placeholder="说明背景、需求和期望交付的内容" counted track="textarea" />
        <TaskText
          {...form}
          name="criteria"
          required={!isFieldSkipped(form.draft, 'plan')}
          placeholder="描述如何判断任务已经完成"
          track="textarea.2"
        />
        <TaskText
          {...form}
          name="publicRemark"
          placeholder="补充说明，可不填写"
          hint="随草稿保存，任务公开后对承接方可见"
          counted
          track="textarea.3"
        />
      </div>
      <div>
        <BudgetField {...form}>
          <SkipCheckbox {...form} section="budget" label="暂不定预算" maySkip={maySkip} />
        </BudgetField>
        <DurationField {...form}>
          <SkipCheckbox {...form} section="deadline" label="暂不定工期" maySkip={maySkip} />
        </DurationField>
        <DifficultyRadios {...form} />
        <TaskText
          {...form}
          name="privateRemark"
          placeholder="用于自己的内部记录"
          hint="随草稿保存，仅自己可见"
          counted
          track="textarea.4"
        />
        <AdvancedSettings {...form} maySkip={maySkip} />
      </div>
    </div>
  );
}
