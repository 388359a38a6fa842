import { useLocation, useParams, useSearchParams } from 'react-router';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';
import { CapabilityPublishWorkspace } from './lazyPages.ts';

/** One editor serves both modes: it keeps its key, and with it unsaved edits, while the address changes. */
export function CapabilityPublishRoute() {
  const { mode } = useParams();
  const { state } = useLocation();
  const [query] = useSearchParams();
  const editorKey = state?.capabilityEditorKey ?? `capability:${query.get('sessionId') ?? 'active'}`;
  return (
    <PageShell page="capabilities" title="发布能力卡" backTo="/capabilities">
      <RoutePort editorKey={editorKey}>
        <CapabilityPublishWorkspace mode={mode === 'form' || mode === 'regular' ? 'form' : 'chat'} />
      </RoutePort>
    </PageShell>
  );
}
