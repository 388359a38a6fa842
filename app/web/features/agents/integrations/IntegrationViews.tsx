import type { ReactNode } from 'react';
import { useLocation, useParams, useSearchParams } from 'react-router';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { AssistantInstallationCreate } from './AssistantInstallationCreate.tsx';
import { AssistantInstallationDetail } from './AssistantInstallationDetail.tsx';
import { AssistantInstallationList } from './AssistantInstallationList.tsx';
import { CloudRegistration } from './CloudRegistration.tsx';
import { ExternalBindingEditor } from './ExternalBindingEditor.tsx';
import { ExternalDistributionPage } from './ExternalDistributionPage.tsx';
import { ExternalIntentConfirm } from './ExternalIntentConfirm.tsx';
import { IntegrationConnectionEditor } from './IntegrationConnectionEditor.tsx';
import { IntegrationConnectionList } from './IntegrationConnectionList.tsx';
import { IntegrationTestRunPage } from './IntegrationTestRunPage.tsx';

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
