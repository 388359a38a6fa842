import { useParams } from 'react-router';
import { ServiceOrderDetail } from '#web/features/service-orders/order/ServiceOrderDetail.tsx';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { PagePlaceholder } from './PagePlaceholder.tsx';

/** Orders of agents' services: one that is being made, or one that stands. */
export default function AgentServiceOrdersPage({ mode }: { readonly mode?: 'create' | 'detail' }) {
  const { orderId = '' } = useParams();
  const viewerId = useCurrentUserId() ?? '';
  return mode === 'create' ? <PagePlaceholder /> : <ServiceOrderDetail orderId={orderId} viewerId={viewerId} />;
}
