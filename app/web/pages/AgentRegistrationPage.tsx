import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function AgentRegistrationPage({ mode }: { mode: 'create' | 'config' }) {
  return (
    <PageShell page="agents" title={mode === 'create' ? '登记智能体' : '智能体配置'}>
      <PagePlaceholder />
    </PageShell>
  );
}
