import { useParams } from 'react-router';
import { EvidenceRoom } from '#web/features/task-lifecycle/dispute/EvidenceRoom.tsx';

export default function TaskDisputeDetailPage() {
  const { disputeId = '' } = useParams();
  return <EvidenceRoom disputeId={disputeId} />;
}
