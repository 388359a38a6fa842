import { useParams } from 'react-router';
import { CapabilityDetail } from '#web/features/capability-appointment/detail/CapabilityDetail.tsx';

export default function CapabilityDetailPage() {
  const { capabilityId = '' } = useParams();
  return <CapabilityDetail capabilityId={capabilityId} />;
}
