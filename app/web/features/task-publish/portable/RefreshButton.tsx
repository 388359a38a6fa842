import { RefreshCw } from 'lucide-react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { CaseController } from './caseController.ts';

/** Reads the case again. It works at all times, for it is the way out of an open outcome. */
export function RefreshButton({ desk }: { readonly desk: CaseController }) {
  const translate = useTranslate();
  const { running } = useController(desk);
  return (
    <button
      className="tv-button is-quiet"
      type="button"
      disabled={running}
      data-track="features/task-publish/PortableWorkflowPage.run.7"
      onClick={desk.refreshCase}
    >
      {running ? <span className="tv-spinner" /> : <RefreshCw className="tv-icon" aria-hidden />}
      {translate('刷新状态')}
    </button>
  );
}
