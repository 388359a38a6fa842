import { useParams } from 'react-router';
import { idOrEmpty } from '#web/shared/api/businessId.ts';
import { AlertView } from './AlertView.tsx';

export default function HealthContactAlertPage() {
  const alertEventId = idOrEmpty(useParams().eventId);
  return <AlertView alertId={alertEventId} />;
}
