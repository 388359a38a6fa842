import { WatchView } from '#web/features/health/devices/WatchView.tsx';

export default function HealthWatchPage() {
  return <WatchView />;
}
