import { healthApi } from '#web/features/health/healthApi.ts';
import type { HealthDevice } from '#web/features/health/healthRecords.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';

/**
 * What a device measured last, read again whenever the list of devices was, and in sight meanwhile. Without consent nothing is asked for,
 * or shown.
 */
export function useTelemetry(device: HealthDevice | undefined, fallback: string) {
  const id = device?.consentGranted ? device.id : '';
  const read = async () => (id ? { id, measured: await healthApi.deviceTelemetry(id) } : undefined);
  const { data, ...reading } = useLatestRead(read, [device], { fallback, keepOld: true });
  return { ...reading, data: data?.id === id ? data.measured : undefined };
}
