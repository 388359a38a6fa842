import { useParams } from 'react-router';
import { ServiceOrderCreateForm } from '#web/features/service-orders/order/ServiceOrderCreateForm.tsx';
import { ServiceOrderDetail } from '#web/features/service-orders/order/ServiceOrderDetail.tsx';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';

/** An order of an agent's service: one that is being made, or one that stands. */
export default function AgentServiceOrdersPage({ mode }: { readonly mode?: 'create' | 'detail' }) {
  const { listingId = '', orderId = '' } = useParams();
  const viewerId = useCurrentUserId() ?? '';
  return mode === 'create' ? (
    <ServiceOrderCreateForm listingId={listingId} />
  ) : (
    <ServiceOrderDetail orderId={orderId} viewerId={viewerId} />
  );
}
