import { type ReactNode, useEffect, useRef } from 'react';
import { AiPublishReadinessCard } from '#web/features/ai-publish/AiPublishReadinessCard.tsx';
import { isBlocked } from '#web/features/ai-publish/publishGuidance.ts';
import { CapabilityReviewPanel } from '#web/features/capability-publish/CapabilityReviewPanel.tsx';
import { CardMedia } from '#web/features/capability-publish/CardMedia.tsx';
import type { CapabilityController } from '#web/features/capability-publish/capabilityController.ts';
import { capabilityFaults, capabilityFieldLabels } from '#web/features/capability-publish/capabilityForm.ts';
import { isComplete, missingIn, readinessIn } from '#web/features/capability-publish/capabilityState.ts';
import { PrecheckButton } from '#web/features/capability-publish/PrecheckButton.tsx';
import { standingOf } from '#web/features/capability-publish/review/reviewStanding.ts';
import { WorkspaceNotices } from '#web/features/capability-publish/WorkspaceNotices.tsx';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { cardFields, packageFields } from './formFields.ts';
import { SpecField } from './SpecField.tsx';

interface CapabilityPublishFormProps {
  readonly controller: CapabilityController;
  /** The draft is adopted, and waits for its submission in the talk. */
  readonly onAdopted: () => void;
}

const track = 'features/capability-publish/CapabilityPublishWorkspace';

/** A capability card and its service package, field by field. */
export function CapabilityPublishForm({ controller, onAdopted }: CapabilityPublishFormProps) {
  const state = useController(controller);
  const { session, form, busy, phase } = state;
  const { cardEditable, packageEditable, packageOnly, workspaceEditable } = standingOf(session);
  const readiness = readinessIn(state);
  const faults = capabilityFaults(form);
  const isOpen = workspaceEditable && busy === '' && phase === 'ready';
  const saveAndAdopt = async () => {
    if (await controller.save(true)) onAdopted();
  };
  return (
    <form
      className="tv-stack"
      onSubmit={(event) => {
        event.preventDefault();
        void saveAndAdopt();
      }}
    >
      <div className="tv-panels">
        <CapabilityReviewPanel controller={controller} />
        {workspaceEditable && (readiness || session) && (
          <AiPublishReadinessCard compact title="合规与审核预检" fields={[]} readiness={readiness} disabled={!isOpen}>
            <PrecheckButton controller={controller} label={readiness ? '重新预检' : '立即预检'} />
          </AiPublishReadinessCard>
        )}
        <FormPart title="能力资料" isOpen={isOpen} isLocked={workspaceEditable && !cardEditable}>
          {cardFields.map((column, at) => (
            <div key={column[0]?.name}>
              {column.map((spec) => (
                <SpecField key={spec.name} spec={spec} fields={form} fault={faults.get(spec.name)} onEdit={controller.editCard} />
              ))}
              {at === 1 && <CardMedia controller={controller} />}
            </div>
          ))}
        </FormPart>
        <FormPart title="主服务包" isOpen={isOpen} isLocked={workspaceEditable && !packageEditable} isFirst={packageOnly}>
          {packageFields.map((column) => (
            <div key={column[0]?.name}>
              {column.map((spec) => (
                <SpecField
                  key={spec.name}
                  spec={spec}
                  fields={form.servicePackage}
                  fault={faults.get(`servicePackage.${spec.name}`)}
                  onEdit={controller.editPackage}
                />
              ))}
            </div>
          ))}
        </FormPart>
      </div>
      <FormFoot controller={controller} />
    </form>
  );
}

interface FormPartProps {
  readonly title: string;
  readonly isOpen: boolean;
  /** It was approved, and stays as it is. */
  readonly isLocked: boolean;
  /** The user has come for this one. */
  readonly isFirst?: boolean;
  readonly children: ReactNode;
}

/** Card and package, each of which the reviewers may have closed. */
function FormPart({ title, isOpen, isLocked, isFirst = false, children }: FormPartProps) {
  const translate = useTranslate();
  const part = useRef<HTMLFieldSetElement>(null);
  useEffect(() => {
    if (isFirst) part.current?.scrollIntoView({ block: 'start' });
  }, [isFirst]);
  return (
    <fieldset ref={part} className="tv-panel" disabled={!isOpen || isLocked} aria-label={translate(title)}>
      <header className="tv-panel-head">
        <h2>{translate(title)}</h2>
        {isLocked && <p>{translate('已通过审核，保持锁定。')}</p>}
      </header>
      <div className="tv-formgrid">{children}</div>
    </fieldset>
  );
}

/** What became of the last step, and the next one. It stays in view, however long the form is. */
function FormFoot({ controller }: Pick<CapabilityPublishFormProps, 'controller'>) {
  const translate = useTranslate();
  const state = useController(controller);
  const { session, form, busy, phase, notice, error } = state;
  const { workspaceEditable } = standingOf(session);
  const foot = useRef<HTMLDivElement>(null);
  // In a narrow window it stands at the end.
  useEffect(() => {
    if (notice || error) foot.current?.scrollIntoView({ block: 'nearest' });
  }, [notice, error]);
  const isStuck = error !== '' && phase !== 'ready';
  useEffect(() => {
    // The button that was pressed stays locked. The way on stands here.
    if (isStuck) focusWhenIdle(foot.current);
  }, [isStuck]);
  if (!workspaceEditable && !notice && !error) return null;
  const isOpen = busy === '' && phase === 'ready';
  return (
    <div ref={foot} className="tv-actionbar" aria-busy={busy !== ''} tabIndex={-1}>
      <div className="tv-stack">
        <WorkspaceNotices controller={controller} />
        {workspaceEditable && (
          <p className="tv-hint" role="status">
            {translate(busy) || openPoints()}
          </p>
        )}
      </div>
      {workspaceEditable && (
        <CommandButton
          text="保存草稿"
          disabled={!isOpen || !form.capabilityName.trim()}
          track={`${track}.saveCapabilityDraft.3`}
          onPress={() => controller.save()}
        />
      )}
      {workspaceEditable && (
        <CommandButton
          look="is-primary"
          text="保存并核对草稿"
          disabled={!isOpen || !isComplete(state)}
          track={`${track}.saveCapabilityDraft.4`}
        />
      )}
    </div>
  );

  /** Why the draft cannot be adopted yet. */
  function openPoints(): string {
    if (isBlocked(readinessIn(state))) return translate('存在审核红灯阻塞项（见上方合规预检），调整后方可核对送审。');
    const faults = capabilityFaults(form);
    const missing = missingIn(state);
    const points = [
      ['还需补充：', missing.filter((key) => !faults.has(key))],
      ['需要修改：', missing.filter((key) => faults.has(key))],
    ] as const;
    return points
      .filter(([, keys]) => keys.length > 0)
      .map(([title, keys]) => translate(title) + keys.map((key) => translate(capabilityFieldLabels.get(key) ?? key)).join('、'))
      .join('；');
  }
}
