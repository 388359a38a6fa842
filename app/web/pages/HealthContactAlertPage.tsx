import { useParams } from 'react-router';
import { AlertView } from '#web/features/health/contacts/AlertView.tsx';
import { idOrEmpty } from '#web/shared/api/businessId.ts';

export default function HealthContactAlertPage() {
  const alertEventId = idOrEmpty(useParams().eventId);
  return <AlertView alertId={alertEventId} />;
}
