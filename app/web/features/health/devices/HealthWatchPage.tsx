import { useEffect, useState } from 'react';
import { Link } from 'react-router';
import { HealthBoundaryNotice, HealthErrorLine, HealthHeading } from '#web/features/health/HealthUi.tsx';
import type { DeviceTelemetry, HealthDevice } from '#web/features/health/healthRecords.ts';
import { useHealthDevices } from '#web/features/health/useHealthDevices.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { parseServiceTime, timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Figures } from '#web/shared/ui/Figures.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { useTelemetry } from './useTelemetry.ts';
import { deviceInView, missingValueText, watchMetrics, watchValueText } from './watchMetrics.ts';

const track = 'pages/HealthWatchPage';

/** What the user's watch measured last. */
export default function HealthWatchPage() {
  const translate = useTranslate();
  const [chosen, setChosen] = useState<BusinessId | ''>('');
  const { devices, isReading, error, refresh } = useHealthDevices();
  const device = deviceInView(devices ?? [], chosen);
  const telemetry = useTelemetry(error ? undefined : device, '监测数据读取失败');
  // The watch goes on measuring while somebody looks.
  useEffect(() => pollWhileVisible({ everyMs: 30_000, tick: refresh, onFocus: true }), [refresh]);

  const failure = error || telemetry.error;
  const isBusy = isReading || telemetry.isReading;
  const values = failure ? undefined : telemetry.data;
  // What is known of the device holds while its page reads again.
  const isAwaited = devices ? device?.consentGranted === true && telemetry.isReading && !values : isReading;
  const missing = missingValueText({ isBusy: isAwaited, hasFailed: failure !== '', device });
  const figures = watchMetrics.map(({ field, label, unit }) => ({
    label,
    value: (
      <>
        {watchValueText(values?.[field])} <small>{translate(unit)}</small>
      </>
    ),
    notes: [values?.[field] === undefined ? missing : '最近一次设备同步'],
  }));
  return (
    <div className="tv-stack">
      <HealthHeading eyebrow="身心健康 · 设备监测" description="查看智能手表同步的心率、血氧、步数和睡眠信息。">
        <RefreshButton isReading={isBusy} track={`${track}.button`} onPress={refresh} />
      </HealthHeading>
      <HealthErrorLine message={failure} />
      <div className="tv-toolbar">
        {device ? <DeviceChoice devices={devices ?? []} shown={device} onChoose={setChosen} /> : <span>{translate(missing)}</span>}
        <Link
          className={`tv-button ${devices && !device?.consentGranted ? 'is-primary' : 'is-link'}`}
          to="/health/devices"
          data-track={`${track}.NavLink`}
        >
          {translate('设备与授权')}
        </Link>
      </div>
      <div className="tv-panels">
        <Figures look="tv-panel" label="健康状态四项监测信息" items={figures} isReading={isBusy} />
        <p className="tv-panel tv-hint">{translate(syncText(values, device))}</p>
        <HealthBoundaryNotice />
      </div>
    </div>
  );
}

function syncText(values: DeviceTelemetry | undefined, device: HealthDevice | undefined): string {
  const time = values && (values.receivedAt || device?.lastTelemetryAt);
  if (!parseServiceTime(time)) return '绑定并授权后显示设备采集的数据，缺失指标显示“—”。';
  return `最后同步：${timeText(time)}${device?.deviceOnline === false ? ' · 设备离线，显示最近同步数据' : ''}`;
}

interface DeviceChoiceProps {
  readonly devices: readonly HealthDevice[];
  readonly shown: HealthDevice;
  readonly onChoose: (id: BusinessId) => void;
}

function DeviceChoice({ devices, shown, onChoose }: DeviceChoiceProps) {
  const translate = useTranslate();
  return (
    <label className="tv-buttons">
      {translate('监测设备')}
      <select
        className="tv-select tv-input"
        value={shown.id}
        data-track={`${track}.select`}
        onChange={({ target }) => onChoose(target.value)}
      >
        {devices.map(({ id, deviceLabel, deviceCode }) => (
          <option key={id} value={id}>
            {deviceLabel || deviceCode || `设备 #${id}`}
          </option>
        ))}
      </select>
    </label>
  );
}
