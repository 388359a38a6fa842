import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { CaseRow } from './CaseRow.tsx';
import type { CaseController } from './caseController.ts';
import { traceTitle } from './caseFacts.ts';
import { WorkflowDisclosure } from './WorkflowDisclosure.tsx';

const track = 'features/task-publish/PortableWorkflowPage';

/** All that has happened in the case, in its order. */
export function CaseTrace({ controller }: { readonly controller: CaseController }) {
  const translate = useTranslate();
  const { running, trace } = useController(controller);
  return (
    <section className="tv-panel" aria-label={translate('业务流水')}>
      <CommandButton look="is-small" text="查看流水" disabled={running} track={`${track}.run.9`} onPress={() => controller.readTrace()} />
      {trace?.events.length === 0 && <p className="tv-hint">{translate('暂无流水')}</p>}
      {trace?.events.map((event) => (
        <WorkflowDisclosure key={event.seq} title={traceTitle(event)}>
          <CaseRow row={event.details} look="is-rows" />
        </WorkflowDisclosure>
      ))}
      {trace?.next && (
        <CommandButton
          look="is-small"
          text="更多流水"
          disabled={running}
          track={`${track}.run.11`}
          onPress={() => controller.readTrace(trace.next)}
        />
      )}
    </section>
  );
}
