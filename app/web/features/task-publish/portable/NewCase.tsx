import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { type CaseController, isIdle } from './caseController.ts';
import { packNames } from './workflowStatus.ts';

const track = 'features/task-publish/PortableWorkflowPage';

/** Begins a case, or another one once the one that is shown has ended. */
export function NewCase({ controller, isFollowing = false }: { readonly controller: CaseController; readonly isFollowing?: boolean }) {
  const translate = useTranslate();
  const state = useController(controller);
  const idle = isIdle(state);
  return (
    <section className="tv-panel" aria-label={translate('新建业务')}>
      <header className="tv-panel-head">
        <h2>{translate('新建业务')}</h2>
        {!isFollowing && <small>{translate('说明需求，由服务整理成方案。你确认之前不会提交。')}</small>}
      </header>
      <div className="tv-choice" role="radiogroup" aria-label={translate('新建业务')}>
        {Object.entries(packNames).map(([packId, name]) => (
          <label key={packId}>
            <input
              type="radio"
              name="workflow-pack"
              checked={state.packId === packId}
              disabled={!idle}
              data-track={`${track}.select`}
              onChange={() => controller.choosePack(packId)}
            />
            {translate(name)}
          </label>
        ))}
      </div>
      {isFollowing ? (
        <CommandButton text="新建任务" disabled={!idle} track={`${track}.run.10`} onPress={() => controller.startCase({ isFresh: true })} />
      ) : (
        <CommandButton
          look="is-primary"
          text="开始或继续任务"
          busyText="开始或继续任务"
          isBusy={state.running}
          disabled={!idle}
          track={`${track}.run.6`}
          onPress={() => controller.startCase()}
        />
      )}
    </section>
  );
}
