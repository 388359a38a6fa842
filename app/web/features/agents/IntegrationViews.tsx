import type { ReactNode } from 'react';
import { useLocation, useParams, useSearchParams } from 'react-router';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { AssistantInstallationCreate } from './integrations/AssistantInstallationCreate.tsx';
import { AssistantInstallationDetail } from './integrations/AssistantInstallationDetail.tsx';
import { AssistantInstallationList } from './integrations/AssistantInstallationList.tsx';
import { ExternalBindingEditor } from './integrations/ExternalBindingEditor.tsx';
import { ExternalDistributionPage } from './integrations/ExternalDistributionPage.tsx';
import { ExternalIntentConfirm } from './integrations/ExternalIntentConfirm.tsx';
import { IntegrationConnectionEditor } from './integrations/IntegrationConnectionEditor.tsx';
import { IntegrationConnectionList } from './integrations/IntegrationConnectionList.tsx';
import { IntegrationTestRunPage } from './integrations/IntegrationTestRunPage.tsx';
import { CloudRegistration } from './registration/CloudRegistration.tsx';

interface Address {
  readonly id: BusinessId;
  readonly query: URLSearchParams;
}

/** The first whose form an address has is shown. */
const views: readonly (readonly [form: RegExp, show: (address: Address) => ReactNode])[] = [
  [/\/cloud-register$/, ({ query }) => <CloudRegistration provider={query.get('provider') === 'dify' ? 'dify' : 'coze'} />],
  [/^\/agents\/connections$/, () => <IntegrationConnectionList />],
  [/\/connections\//, ({ id }) => <IntegrationConnectionEditor id={id} />],
  [/\/external-service$/, ({ id }) => <ExternalBindingEditor agentId={id} />],
  [/\/test$/, ({ id }) => <IntegrationTestRunPage agentId={id} />],
  [/\/distribution$/, ({ id }) => <ExternalDistributionPage agentId={id} />],
  [/\/external-requests\//, ({ id }) => <ExternalIntentConfirm id={id} />],
  [/^\/agents\/integrations\/new$/, () => <AssistantInstallationCreate />],
  [/\/integrations\//, ({ id }) => <AssistantInstallationDetail id={id} />],
  [/^/, () => <AssistantInstallationList />],
];

/** The view of an address that has to do with outside platforms. */
export function IntegrationSubRouter() {
  const { pathname } = useLocation();
  const { id = '' } = useParams();
  const [query] = useSearchParams();
  return views.find(([form]) => form.test(pathname))?.[1]({ id, query });
}
