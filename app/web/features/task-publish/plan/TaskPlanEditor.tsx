import { hasNewPlan } from '#web/features/task-publish/planDraft.ts';
import { isPlanConfirmedIn, planTextOf } from '#web/features/task-publish/publishRecords.ts';
import { TaskProof } from '#web/features/task-publish/TaskProof.tsx';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { confirmOverwrite } from '#web/shared/commands/confirmOverwrite.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { RichText } from '#web/shared/ui/RichText.tsx';
import { AccountComparison } from './AccountComparison.tsx';
import type { PlanEditor } from './partEditors.ts';

interface TaskPlanEditorProps {
  readonly draft: TaskPublishDraft;
  /** Whether the text is being changed. Otherwise it is there to be read. */
  readonly expanded: boolean;
  readonly onChange: (planMarkdown: string) => void;
  readonly onClose: () => void;
  readonly plan: PlanEditor;
  /** What was on the screen before something else took its place. */
  readonly recovery: TaskPublishDraft | undefined;
  readonly onRestoreRecovery: () => void;
}

const track = 'features/task-publish/TaskPlanEditor';
/** Whoever shows a button that opens the text names it. */
export const planTextId = 'task-plan-detailed-editor';

/** The plan of a task as it is written here, beside the one that the account holds. */
export function TaskPlanEditor({ draft, expanded, onChange, onClose, plan, recovery, onRestoreRecovery }: TaskPlanEditorProps) {
  const translate = useTranslate();
  const { active, phase, busy } = plan;
  const accountText = planTextOf(active);
  const isUnsaved = active !== undefined && draft.planMarkdown !== accountText;
  const isDisputed = isUnsaved && hasNewPlan(draft, active);
  const unconfirmed = accountText ? '账号方案待人工确认' : '还没有方案';
  const standing = isPlanConfirmedIn(active) ? '服务端方案已确认' : unconfirmed;
  const isOpen = phase === 'ready' && !busy;

  return (
    <>
      <AccountComparison
        panel={{ ...plan, notice: '' }}
        reading="正在读取账号方案…"
        summary={translate(isUnsaved ? '本机正文尚未保存到账号' : standing)}
        readText="重新读取账号方案"
        settleText="重新读取方案写入结果"
        adoptText="保留副本并采用账号正文"
        mayAdopt={isUnsaved}
        isAdoptLocked={phase !== 'ready' && phase !== 'conflict'}
        track={track}
      />
      {recovery && (
        <Disclosure title="查看切换前方案副本" note={recovery.title}>
          <RichText text={recovery.planMarkdown || translate('没有方案正文')} />
          {recovery.serverSessionId === draft.serverSessionId && (
            <CommandButton
              look="is-small"
              text="恢复本机方案副本"
              disabled={!isOpen}
              track={`${track}.onRestoreRecovery`}
              onPress={onRestoreRecovery}
            />
          )}
        </Disclosure>
      )}
      {!expanded && <RichText text={draft.planMarkdown} />}
      {expanded && (
        <section id={planTextId} className="tv-stack" aria-label={translate('任务需求与方案')}>
          <p className="tv-well">{draft.goal || translate('任务目标待填写')}</p>
          <label className="tv-field">
            <span className="tv-label">{translate('任务方案')}</span>
            <textarea
              className="tv-input"
              rows={14}
              value={draft.planMarkdown}
              placeholder={translate('描述执行步骤与总体交付方案')}
              aria-label={translate('任务方案正文')}
              disabled={phase === 'blocked'}
              data-track={`${track}.textarea`}
              onChange={({ target }) => onChange(target.value)}
            />
            <span className="tv-hint">
              {translate(
                '正文编辑实时保留在本机；保存到账号后，须重新人工确认。重新生成会按已保存的任务信息原地生成，当前正文与节点先保留副本；也可改去 AI 发布对话生成。节点草稿可在下方保存到账号；节点确认与发布是后续独立步骤。',
              )}
            </span>
          </label>
          {isUnsaved && accountText && (
            <Disclosure title="查看账号已保存正文">
              <RichText text={accountText} />
            </Disclosure>
          )}
          <div className="tv-buttons">
            <CommandButton
              text="保存方案到账号"
              disabled={!isOpen || !draft.planMarkdown.trim()}
              track={`${track}.button.3`}
              onPress={async () => (await confirmOverwrite(isDisputed)) && plan.save()}
            />
            <CommandButton look="is-quiet" text="收起方案说明" track={`${track}.onClose`} onPress={onClose} />
          </div>
        </section>
      )}
      <TaskProof draft={draft} track={`${track}.proof`} />
    </>
  );
}
