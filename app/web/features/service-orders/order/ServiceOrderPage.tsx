import { useParams } from 'react-router';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { ServiceOrderCreateForm } from './ServiceOrderCreateForm.tsx';
import { ServiceOrderDetail } from './ServiceOrderDetail.tsx';

/** An order of an agent's service: one that is being made, or one that stands. */
export default function ServiceOrderPage({ mode }: { readonly mode?: 'create' | 'detail' }) {
  const { listingId = '', orderId = '' } = useParams();
  const viewerId = useCurrentUserId() ?? '';
  return mode === 'create' ? (
    <ServiceOrderCreateForm listingId={listingId} />
  ) : (
    <ServiceOrderDetail orderId={orderId} viewerId={viewerId} />
  );
}
