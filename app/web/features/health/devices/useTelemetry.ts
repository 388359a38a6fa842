import { healthApi } from '#web/features/health/healthApi.ts';
import type { HealthDevice } from '#web/features/health/healthRecords.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';

/** What a device measured last, read again whenever the list of devices was. Without consent nothing is asked for. */
export function useTelemetry(device: HealthDevice | undefined, unread: string) {
  const read = async () => (device?.id && device.consentGranted ? healthApi.deviceTelemetry(device.id) : undefined);
  return useLatestRead(read, [device], { fallback: unread });
}
