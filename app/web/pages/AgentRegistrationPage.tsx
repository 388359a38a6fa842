import { useSearchParams } from 'react-router';
import { AgentRegistration } from '#web/features/agents/registration/AgentRegistration.tsx';
import type { AgentSaveMode } from '#web/features/agents/registration/agentSave.ts';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';

export default function AgentRegistrationPage({ mode }: { readonly mode: AgentSaveMode }) {
  const [query] = useSearchParams();
  const agentId = mode === 'config' ? (query.get('agentId') ?? '') : '';
  return (
    <PageShell page="agents" title={mode === 'create' ? '登记智能体' : '智能体配置'}>
      <RoutePort>
        <AgentRegistration key={agentId} mode={mode} agentId={agentId} />
      </RoutePort>
    </PageShell>
  );
}
