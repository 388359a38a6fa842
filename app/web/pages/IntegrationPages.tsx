/*
 * Nests the integration sub-routes in their own layout, inside the shell of the `agents` page. The
 * route port stands between the two, so the shell with its title lies outside whatever the port
 * does.
 */
import { IntegrationSubRouter } from '#web/features/agents/IntegrationViews.tsx';
import { IntegrationLayout } from '#web/features/agents/integrations/IntegrationPresentation.tsx';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';

export default function IntegrationPages() {
  return (
    <PageShell page="agents" title="智能体连接">
      <RoutePort>
        <IntegrationLayout>
          <IntegrationSubRouter />
        </IntegrationLayout>
      </RoutePort>
    </PageShell>
  );
}
