import { PlazaView } from '#web/features/health/plaza/PlazaView.tsx';

export default function HealthPlazaPage() {
  return <PlazaView />;
}
