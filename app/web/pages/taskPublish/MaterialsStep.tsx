import type { PublishStepProps } from '#web/features/task-publish/entry/publishPageController.ts';
import { AdvancedSettings, BudgetField, DurationField, TaskText } from '#web/features/task-publish/form/fields.tsx';
import { areMaterialsOpen, materialsOf } from '#web/features/task-publish/form/materialsController.ts';
import { TaskMaterials } from '#web/features/task-publish/form/TaskMaterials.tsx';
import { validateTaskPublishForm } from '#web/features/task-publish/form/validateForm.ts';
import { isFieldSkipped } from '#web/features/task-publish/taskDraft.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { StatusLine } from '#web/shared/ui/StatusLine.tsx';

/** The files that go with the task, beside what it is. Nothing of the form is written to the account here. */
export function MaterialsStep({ page, goToView }: PublishStepProps) {
  const translate = useTranslate();
  const { draft, status, errors } = useController(page);
  const isBusy = areMaterialsOpen(useController(materialsOf(draft.serverSessionId)));
  const form = { draft, errors, edit: page.applyDraftEdit };
  const goOn = () => {
    const found = validateTaskPublishForm(draft);
    page.setErrors(found);
    if (found.length === 0 && page.saveLocalDraft(draft)) goToView('plan');
  };
  return (
    <>
      <div className="tv-panels">
        <div className="tv-panel tv-formgrid">
          <section aria-labelledby="materials-title">
            <header className="tv-panel-head">
              <h2 id="materials-title">{translate('任务材料')}</h2>
              <p>{translate('添加需求说明、品牌资料或参考文件，方便后续协作。')}</p>
            </header>
            <TaskMaterials sessionId={draft.serverSessionId ?? ''} />
            {draft.materials.length > 0 && (
              <p className="tv-hint">
                {translate('另有 ')}
                {draft.materials.length}
                {translate(' 条本机文件信息未上传，请重新选择原文件；它们不计入账号材料。')}
              </p>
            )}
            <FormField title="材料说明" hint="给自己的备忘，只留在本机。要让接单方看到，请写进任务目标。">
              <textarea
                className="tv-input"
                rows={3}
                value={draft.materialsNote}
                placeholder={translate('说明材料的内容与用途')}
                data-track="pages/TaskPublishPages.textarea.5"
                onChange={({ target }) => page.applyDraftEdit({ materialsNote: target.value })}
              />
            </FormField>
          </section>
          <section aria-labelledby="task-title">
            <header className="tv-panel-head">
              <h2 id="task-title">{translate('任务信息')}</h2>
              <CommandButton look="is-link" text="更多设置" track="pages/TaskPublishPages.go.2" onPress={() => goToView('regular')} />
            </header>
            <TaskText {...form} name="title" required track="input.7" />
            <TaskText {...form} name="goal" required track="textarea.6" />
            <div className="tv-pair">
              <BudgetField {...form} />
              <DurationField {...form} />
            </div>
            <TaskText {...form} name="criteria" required={!isFieldSkipped(draft, 'plan')} track="textarea.7" />
            <AdvancedSettings {...form} maySkip />
          </section>
        </div>
      </div>
      <div className="tv-actionbar">
        <StatusLine text={status} />
        <CommandButton text="保存本机草稿" track="pages/TaskPublishPages.localSave" onPress={() => page.saveLocalDraft(draft, true)} />
        <CommandButton
          look="is-primary"
          text="下一步：任务方案"
          disabled={isBusy}
          track="pages/TaskPublishPages.basicNext"
          onPress={goOn}
        />
      </div>
    </>
  );
}
