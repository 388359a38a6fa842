/*
 * Hands the listing id of the route to the detail view, or an empty text without one.
 */
import { useParams } from 'react-router';
import { ServiceListingDetail } from '#web/features/service-orders/listing/ServiceListingDetail.tsx';

export default function AgentServiceDetailPage() {
  const { listingId = '' } = useParams();
  return <ServiceListingDetail listingId={listingId} />;
}
