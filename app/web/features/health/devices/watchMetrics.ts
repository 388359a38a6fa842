import type { HealthDevice } from '#web/features/health/healthRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

export const watchMetrics = [
  { field: 'heartRate', label: '心率', unit: '次/分钟' },
  { field: 'bloodOxygen', label: '血氧', unit: '%' },
  { field: 'stepCount', label: '步数', unit: '步' },
  { field: 'sleepTotal', label: '睡眠', unit: '分钟' },
] as const;

export const watchValueText = (value: number | undefined): string => value?.toLocaleString('zh-CN') ?? '—';

/** The one that the user chose; else one whose values may be read. */
export const deviceInView = (devices: readonly HealthDevice[], chosen: BusinessId | ''): HealthDevice | undefined =>
  devices.find(({ id }) => id !== '' && id === chosen) ?? devices.find(({ consentGranted }) => consentGranted) ?? devices[0];

interface WatchStanding {
  readonly isBusy: boolean;
  readonly hasFailed: boolean;
  readonly device: HealthDevice | undefined;
}

/** Why there is no value. */
export function missingValueText({ isBusy, hasFailed, device }: WatchStanding): string {
  if (isBusy) return '正在读取数据';
  if (hasFailed) return '数据读取失败';
  if (!device) return '尚未绑定智能手表';
  return device.consentGranted ? '暂无监测数据' : '设备尚未授权';
}
