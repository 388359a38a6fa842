import { useEffect, useState, useSyncExternalStore } from 'react';
import { useSearchParams } from 'react-router';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { onSessionEvent } from '#web/shared/session/accountWatch.ts';
import { currentSessionContext, currentUserId } from '#web/shared/session/sessionStore.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { CaseLists } from './CaseLists.tsx';
import { CaseRefresh } from './CaseRefresh.tsx';
import { CaseTrace } from './CaseTrace.tsx';
import { CaseView } from './CaseView.tsx';
import { createCaseController } from './caseController.ts';
import { NewCase } from './NewCase.tsx';
import { PortableOpsPanel } from './PortableOpsPanel.tsx';
import { casePhaseLabels } from './workflowStatus.ts';
import './PortableWorkflowPage.css';

/** Turns a requirement into a submitted piece of work, step by step with the service. Every sign-in starts afresh. */
export default function PortableWorkflowPage() {
  const context = useSyncExternalStore(onSessionEvent, () => JSON.stringify(currentSessionContext()));
  return <PortableWorkflow key={context} />;
}

function PortableWorkflow() {
  const translate = useTranslate();
  const [query] = useSearchParams();
  const [controller] = useState(createCaseController);
  const state = useController(controller);
  const { shown, ready, isStaffView, canViewOps, running, unconfirmed, error } = state;

  useEffect(() => {
    void controller.open();
    return controller.stop;
  }, [controller]);

  if (!currentUserId()) return <p className="tv-hint">{translate('请先登录')}</p>;
  return (
    <div className="tv-stack workflow">
      <div className="workflow-notices">
        <Notice tone="error" text={error} />
        {unconfirmed && (
          <Notice tone="warning" text={translate('上次操作未取得有效回执，请先刷新核对。')}>
            <div className="tv-buttons">
              <CaseRefresh controller={controller} />
              <CommandButton
                text="重试原请求"
                disabled={running}
                track="features/task-publish/PortableWorkflowPage.run.8"
                onPress={controller.retry}
              />
            </div>
          </Notice>
        )}
      </div>
      <div className="tv-columns">
        {shown ? (
          <CaseView controller={controller} shown={shown} />
        ) : (
          <div className="tv-panels">
            {ready ? !isStaffView && <NewCase controller={controller} /> : <LoadingSkeleton variant="detail" />}
          </div>
        )}
        <aside className="tv-panels tv-side">
          <CaseLists controller={controller} />
          {shown && <CaseTrace controller={controller} />}
          {(canViewOps || shown?.canViewOps || query.get('ops') === '1') && <PortableOpsPanel labels={casePhaseLabels} />}
        </aside>
      </div>
    </div>
  );
}
