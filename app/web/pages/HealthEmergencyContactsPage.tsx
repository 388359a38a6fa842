import { ContactsView } from '#web/features/health/contacts/ContactsView.tsx';

export default function HealthEmergencyContactsPage() {
  return <ContactsView />;
}
