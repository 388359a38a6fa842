/*
 * Puts the listing editor into the agents page shell, for the agent named in the query.
 */
import { useSearchParams } from 'react-router';
import { AgentListingEditor } from '#web/features/agents/registration/AgentListingEditor.tsx';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';

export default function AgentManagement(_: { readonly mode: 'listing' }) {
  // Also serves as the editor's key, so switching to another agent mounts a new editor without the
  // old one's state.
  const agentId = useSearchParams()[0].get('agentId') ?? '';
  return (
    <PageShell page="agents" title="上架智能体服务">
      <RoutePort>
        <AgentListingEditor key={agentId} agentId={agentId} />
      </RoutePort>
    </PageShell>
  );
}
