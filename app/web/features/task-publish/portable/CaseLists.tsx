import type { ReactNode } from 'react';
import { useSearchParams } from 'react-router';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { type CaseController, isIdle } from './caseController.ts';
import type { WorkflowCase } from './workflowRecords.ts';
import { caseHeading, phaseText, queueTitle } from './workflowStatus.ts';

const track = 'features/task-publish/PortableWorkflowPage';

/** The user's own cases, and those that wait for somebody of the staff. */
export function CaseLists({ controller }: { readonly controller: CaseController }) {
  const [query] = useSearchParams();
  const state = useController(controller);
  const idle = isIdle(state);
  const canViewHandoffs = state.canViewHandoffs || state.shown?.canViewHandoffs || query.get('queue') === '1';
  return (
    <>
      <CaseList
        name="我的协作任务"
        emptyText="暂无协作任务"
        cases={state.myCases}
        titleOf={(item) => `${caseHeading(item)} · ${phaseText(item)}`}
        disabled={!idle}
        tracks={[`${track}.run`, `${track}.run.2`]}
        onRead={controller.readMyCases}
        onOpen={({ caseId }) => controller.openCase(caseId)}
      >
        {state.isStaffView && (
          <CommandButton look="is-small" text="返回我的任务" disabled={!idle} track={`${track}.run.5`} onPress={controller.openMyCase} />
        )}
      </CaseList>
      {canViewHandoffs && (
        <CaseList
          name="人工待办"
          emptyText="暂无人工待办"
          cases={state.queue}
          titleOf={queueTitle}
          disabled={!idle}
          tracks={[`${track}.run.3`, `${track}.run.4`]}
          onRead={controller.readHandoffQueue}
          onOpen={({ caseId }) => controller.openCase(caseId, { fromQueue: true })}
        />
      )}
    </>
  );
}

interface CaseListProps {
  readonly name: string;
  readonly emptyText: string;
  /** Nothing until it has been read. */
  readonly cases: readonly WorkflowCase[] | undefined;
  readonly titleOf: (item: WorkflowCase) => string;
  readonly disabled: boolean;
  /** The element codes of the button that reads the list, and of its rows. */
  readonly tracks: readonly [read: string, open: string];
  readonly onRead: () => void;
  readonly onOpen: (item: WorkflowCase) => void;
  readonly children?: ReactNode;
}

function CaseList({ name, emptyText, cases, titleOf, disabled, tracks, onRead, onOpen, children }: CaseListProps) {
  const translate = useTranslate();
  return (
    <section className="tv-panel">
      <div className="tv-buttons">
        <CommandButton look="is-small" text={name} disabled={disabled} track={tracks[0]} onPress={onRead} />
        {children}
      </div>
      {cases && (
        <ul className="tv-rows" aria-label={translate(name)}>
          {cases.length === 0 && <li className="tv-hint">{translate(emptyText)}</li>}
          {cases.map((item) => (
            <li key={item.caseId}>
              <button className="tv-row" type="button" disabled={disabled} data-track={tracks[1]} onClick={() => onOpen(item)}>
                <span className="tv-row-main">{titleOf(item)}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
