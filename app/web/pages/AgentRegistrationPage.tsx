/*
 * Serves two modes in one shell: `create` shows the registration, `config` the configuration of
 * the agent named in the query.
 */
import { useSearchParams } from 'react-router';
import { AgentConfiguration } from '#web/features/agents/registration/AgentConfiguration.tsx';
import { AgentRegistration } from '#web/features/agents/registration/AgentRegistration.tsx';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';

export default function AgentRegistrationPage({ mode }: { readonly mode: 'create' | 'config' }) {
  const [query] = useSearchParams();
  // Needed for `config` only, where it is also the key, so another agent starts with fresh state.
  const agentId = query.get('agentId') ?? '';
  return (
    <PageShell page="agents" title={mode === 'create' ? '登记智能体' : '智能体配置'}>
      <RoutePort>{mode === 'create' ? <AgentRegistration /> : <AgentConfiguration key={agentId} agentId={agentId} />}</RoutePort>
    </PageShell>
  );
}
