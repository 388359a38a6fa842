import type { ReactNode } from 'react';
import { HealthErrorLine, HealthNothing } from '#web/features/health/HealthUi.tsx';
import type { HealthDevice } from '#web/features/health/healthRecords.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import type { DeviceWrites } from './useDeviceWrites.ts';
import { useTelemetry } from './useTelemetry.ts';
import { watchValueText } from './watchMetrics.ts';

const track = 'pages/HealthDevicesPage';

const deviceMetricRows = [
  { field: 'heartRate', label: '心率', unit: 'bpm' },
  { field: 'bloodOxygen', label: '血氧', unit: '%' },
  { field: 'stepCount', label: '步数', unit: '步' },
  { field: 'sleepTotal', label: '睡眠', unit: '分钟' },
] as const;

interface DeviceDataProps {
  readonly device: HealthDevice;
  /** Whether its wearer agrees may have changed since. */
  readonly isOutdated: boolean;
  readonly writes: DeviceWrites;
  /** What became of the last change. */
  readonly children: ReactNode;
}

/** What a watch measured last, if its wearer lets the service read it, and what they can change about that. */
export function DeviceData({ device, isOutdated, writes, children }: DeviceDataProps) {
  const translate = useTranslate();
  const { id, consentGranted, lastTelemetryAt } = device;
  return (
    <Panel title="最新设备数据" text="未授权或无遥测时明确显示空态。">
      {isOutdated && <HealthNothing title="还没有读到授权状态" text="读取成功后，这里会显示设备是否已授权。" />}
      {!isOutdated && consentGranted && <Measured device={device} />}
      {!isOutdated && !consentGranted && <HealthNothing title="设备尚未授权" text="未读取任何健康指标。" />}
      {children}
      <div className="tv-formfoot">
        <p className="tv-hint">{`${translate('最后同步：')}${timeText(lastTelemetryAt, translate('尚未同步'))}`}</p>
        {id && (
          <>
            <CommandButton
              text="解绑此设备"
              busyText="解绑中"
              isBusy={writes.isUnbinding}
              disabled={writes.isLocked}
              track={`${track}.unbind`}
              onPress={() => writes.unbind(device)}
            />
            <CommandButton
              look={consentGranted ? '' : 'is-primary'}
              text={consentGranted ? '撤回数据授权' : '授权读取健康数据'}
              disabled={writes.isLocked || isOutdated}
              track={`${track}.changeConsent`}
              onPress={() => writes.changeConsent(device)}
            />
          </>
        )}
      </div>
    </Panel>
  );
}

function Measured({ device }: { readonly device: HealthDevice }) {
  const translate = useTranslate();
  const { data, isReading, error } = useTelemetry(device, '设备数据读取失败');
  if (isReading && !data) return <LoadingSkeleton variant="rows" count={2} text="正在读取真实数据" />;
  if (error) return <HealthErrorLine message={error} />;
  const rows = deviceMetricRows.filter(({ field }) => data?.[field] !== undefined);
  if (rows.length === 0) return <HealthNothing title="暂无真实遥测数据" text="不展示默认心率、血氧、步数或睡眠数值。" />;
  return (
    <dl className="tv-facts">
      {rows.map(({ field, label, unit }) => (
        <div key={field}>
          <dt>{translate(label)}</dt>
          <dd>
            {watchValueText(data?.[field])} <small>{translate(unit)}</small>
          </dd>
        </div>
      ))}
    </dl>
  );
}
