import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ActionButton } from './ActionButton.tsx';
import { ButtonWithQuestion } from './ButtonWithQuestion.tsx';
import { CaseRefresh } from './CaseRefresh.tsx';
import { type CaseViewProps, isIdle } from './caseController.ts';
import { payloadOf } from './workflowActions.ts';
import { isRepair } from './workflowFields.ts';

/** From the last step to the first: the one furthest on is what the user is here for. */
const stepsForward = ['confirm', 'accept_plan', 'prepare', 'propose_plan'] as const;

/** What takes the case a step on, or to its end. */
export function CaseActions({ controller, shown }: CaseViewProps) {
  const translate = useTranslate();
  const state = useController(controller);
  const { inputs } = state;
  const { allowedActions, revision, packId } = shown;
  const nextStep = stepsForward.find((step) => payloadOf(step, shown, inputs));
  const hasUnsent = [inputs.fieldValue, inputs.message, inputs.references].some(Boolean);
  const step = (action: (typeof stepsForward)[number]) => ({ look: action === nextStep ? 'is-primary' : '', disabled: hasUnsent });
  const confirmation = payloadOf('confirm', shown, inputs);

  return (
    <footer className="tv-actionbar">
      <p className="tv-hint">{nextStep && hasUnsent && translate('已填写的内容尚未发送，发送或清空后可继续。')}</p>
      {!state.unconfirmed && <CaseRefresh controller={controller} />}
      {allowedActions.includes('cancel') && (
        <ButtonWithQuestion
          controller={controller}
          label="取消任务"
          track="setDialog.3"
          title={translate('取消本次任务')}
          text={translate('取消当前需求整理任务。')}
          confirmText="确认取消"
          onConfirm={() => controller.send('cancel', {})}
        />
      )}
      <ActionButton controller={controller} shown={shown} action="handoff" label="转人工处理" track="send.7" />
      <ActionButton controller={controller} shown={shown} action="claim" label="认领处理" track="send.8" />
      {allowedActions.includes('handoff_resolve') && (
        <CommandButton
          text="完成处理并交还客户"
          disabled={!isIdle(state) || (inputs.fieldValue !== '' && !inputs.fieldValue.trim())}
          track="features/task-publish/PortableWorkflowPage.saveField.2"
          onPress={() => controller.saveField('handoff_resolve')}
        />
      )}
      <ActionButton controller={controller} shown={shown} action="reconcile" label="核对回执" track="send.9" />
      <ActionButton
        controller={controller}
        shown={shown}
        action="propose_plan"
        label="拟定方案和节点"
        track="send.4"
        {...step('propose_plan')}
      />
      {shown.proposal?.digest && (
        <ActionButton
          controller={controller}
          shown={shown}
          action="accept_plan"
          label="采纳候选方案到草稿"
          track="send.5"
          {...step('accept_plan')}
        />
      )}
      <ActionButton controller={controller} shown={shown} action="prepare" label="生成送审预览" track="send.6" {...step('prepare')} />
      {confirmation && (
        <ButtonWithQuestion
          controller={controller}
          label="核对并确认"
          track="setDialog.2"
          {...step('confirm')}
          title={translate('确认当前版本')}
          text={
            isRepair(packId)
              ? `按所示位置、进场时段和联系方式范围登记模拟工单，版本 ${revision}。`
              : `按页面所示的承诺、金额和受众提交版本 ${revision}。`
          }
          confirmText="确认提交"
          onConfirm={() => controller.send('confirm', confirmation)}
        />
      )}
    </footer>
  );
}
