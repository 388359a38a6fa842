import { healthApi } from './healthApi.ts';
import type { HealthDevice } from './healthRecords.ts';
import { useHealthRead } from './useHealthRead.ts';

export type HealthDeviceTruth = ReturnType<typeof truthOf>;

const readDevices = () => healthApi.devicePage().then(({ list }) => list);

/** What the user wears. `devices` are undefined until they were read, `truth` also while a write may have changed it. */
export function useHealthDevices() {
  const { data: devices, ...reading } = useHealthRead(readDevices, '设备状态读取失败', 'device');
  const truth = devices && !reading.isOutdated ? truthOf(devices) : undefined;
  return { ...reading, devices, truth };
}

const truthOf = (devices: readonly HealthDevice[]) => ({
  total: devices.length,
  consented: devices.filter(({ consentGranted }) => consentGranted).length,
  online: devices.filter(({ deviceOnline }) => deviceOnline).length,
});
