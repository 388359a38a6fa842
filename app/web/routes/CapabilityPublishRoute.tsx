import { useLocation, useParams, useSearchParams } from 'react-router';
import { capabilityEditorKey } from '#web/features/capability-publish/publishAddress.ts';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';
import { CapabilityPublishWorkspace } from './lazyPages.ts';

/** One editor serves both modes: it keeps its key, and with it unsaved edits, while the address changes. */
export function CapabilityPublishRoute() {
  const { mode } = useParams();
  const { state } = useLocation();
  const [query] = useSearchParams();
  return (
    <PageShell page="capabilities" title="发布能力卡" backTo="/capabilities">
      <RoutePort editorKey={capabilityEditorKey(recordOrEmpty(state), query.get('sessionId') ?? '')}>
        <CapabilityPublishWorkspace mode={mode === 'form' || mode === 'regular' ? 'form' : 'chat'} />
      </RoutePort>
    </PageShell>
  );
}
