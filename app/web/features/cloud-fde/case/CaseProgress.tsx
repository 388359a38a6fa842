import { FdeButton } from '#web/features/cloud-fde/FdeButton.tsx';
import type { FdeCase } from '#web/features/cloud-fde/fdeRecords.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { NextAction } from '#web/shared/ui/RecordPage.tsx';
import { type FdeCaseController, mayDo } from './fdeCaseController.ts';
import { type ProgressChoice, progressChoiceOf } from './progressActions.ts';

/** The next step of whoever's turn it is, and what the provider explains on the way. */
export function CaseProgress({ controller, seen }: { readonly controller: FdeCaseController; readonly seen: FdeCase }) {
  const choice = progressChoiceOf(seen, useController(controller).draft);
  const isAcceptance = mayDo(seen, 'accept');
  if (!choice.chosen && !isAcceptance) return null;
  return (
    <Panel title="进度与验收" heading="h3">
      <p className="tv-hint">在当前项目提交交付、实际试用和回访，记录会同步到原会话；私密执行结果需负责人核对后再分享。</p>
      {choice.chosen && <ProgressForm controller={controller} choice={choice} chosen={choice.chosen} />}
      <div className="tv-buttons is-end">
        {choice.chosen && (
          <FdeButton
            controller={controller}
            name="progress"
            text={choice.chosen.label}
            look={isAcceptance || choice.chosen.step === 'note' ? '' : 'is-primary'}
            disabled={controller.missing('progress') !== ''}
          />
        )}
      </div>
      {isAcceptance && (
        <NextAction>
          <FdeButton controller={controller} name="accept" text="确认事情办成并结算" look="is-primary" />
        </NextAction>
      )}
    </Panel>
  );
}

interface ProgressFormProps {
  readonly controller: FdeCaseController;
  readonly choice: ProgressChoice;
  readonly chosen: NonNullable<ProgressChoice['chosen']>;
}

function ProgressForm({ controller, choice: { offered, isOver }, chosen }: ProgressFormProps) {
  const { draft, busy } = useController(controller);
  const choices = isOver ? [chosen, ...offered] : offered;
  return (
    <>
      <FormField title="本次协作" error={isOver ? '服务已进入下一步。请核对这段说明是否已经送达，再重新选择。' : undefined}>
        <select
          className="tv-select tv-input"
          value={chosen.id}
          disabled={busy !== undefined}
          data-track="features/cloud-fde/CaseProgress.choose"
          onChange={({ target }) => controller.edit({ progressAction: target.value })}
        >
          {choices.map((one) => (
            <option key={one.id} value={one.id} disabled={isOver && one === chosen}>
              {one.label}
            </option>
          ))}
        </select>
      </FormField>
      <FormField
        title="本次协作说明"
        hint={isOver ? undefined : controller.missing('progress')}
        count={`${draft.progress.trim().length}/${chosen.longest}`}
      >
        <textarea
          className="tv-input"
          rows={3}
          value={draft.progress}
          disabled={busy !== undefined}
          data-track="features/cloud-fde/CaseProgress.write"
          // What is written belongs to the step that it is written for, though the case moves on.
          onChange={({ target }) => controller.edit({ progress: target.value, progressAction: chosen.id })}
        />
      </FormField>
    </>
  );
}
