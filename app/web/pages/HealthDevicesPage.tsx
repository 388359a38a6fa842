import { DevicesView } from '#web/features/health/devices/DevicesView.tsx';

export default function HealthDevicesPage() {
  return <DevicesView />;
}
