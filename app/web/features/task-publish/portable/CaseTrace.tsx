import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CaseRow } from './CaseRow.tsx';
import type { CaseController } from './caseController.ts';
import { traceTitle } from './caseFacts.ts';
import { Disclosure } from './Disclosure.tsx';

const track = 'features/task-publish/PortableWorkflowPage';

/** All that has happened in the case, in its order. */
export function CaseTrace({ desk }: { readonly desk: CaseController }) {
  const translate = useTranslate();
  const { running, trace } = useController(desk);
  return (
    <section className="tv-panel" aria-label={translate('业务流水')}>
      <button
        className="tv-button is-small"
        type="button"
        disabled={running}
        data-track={`${track}.run.9`}
        onClick={() => desk.readTrace()}
      >
        {translate('查看流水')}
      </button>
      {trace?.events.length === 0 && <p className="tv-hint">{translate('暂无流水')}</p>}
      {trace?.events.map((event) => (
        <Disclosure key={event.seq} title={traceTitle(event)}>
          <CaseRow row={event.details} look="is-rows" />
        </Disclosure>
      ))}
      {trace?.next && (
        <button
          className="tv-button is-small"
          type="button"
          disabled={running}
          data-track={`${track}.run.11`}
          onClick={() => desk.readTrace(trace.next)}
        >
          {translate('更多流水')}
        </button>
      )}
    </section>
  );
}
