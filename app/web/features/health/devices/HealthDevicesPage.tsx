import { Watch } from 'lucide-react';
import { useState } from 'react';
import { HealthBoundaryNotice, HealthHeading } from '#web/features/health/HealthUi.tsx';
import type { HealthDevice } from '#web/features/health/healthRecords.ts';
import { OpenWriteNotice } from '#web/features/health/OpenWriteNotice.tsx';
import { ReadFailure } from '#web/features/health/ReadFailure.tsx';
import { useHealthDevices } from '#web/features/health/useHealthDevices.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { DeviceBinding } from './DeviceBinding.tsx';
import { DeviceData } from './DeviceData.tsx';
import { useDeviceWrites } from './useDeviceWrites.ts';

const track = 'pages/HealthDevicesPage';

/** The watch that the user wears, and whether the service may read what it measures. */
export default function HealthDevicesPage() {
  const translate = useTranslate();
  const { devices, ...read } = useHealthDevices();
  const { isReading, isOutdated, refresh } = read;
  const writes = useDeviceWrites(read);
  const [chosen, setChosen] = useState<BusinessId | ''>('');
  const device = devices?.find(({ id }) => id === chosen) ?? devices?.[0];
  const isOfDevice = device !== undefined && writes.isOfDevice;
  const outcome = writes.isOpen ? (
    <OpenWriteNotice reason={writes.error} isBusy={isReading} track={track} onCheck={writes.acknowledge} />
  ) : (
    <>
      <FocusedNotice tone="error" text={translate(writes.error)} />
      {/* It says that the state beside it is the service's own. */}
      <FocusedNotice tone="success" text={isOutdated ? '' : translate(writes.notice)} />
    </>
  );
  return (
    <div className="tv-stack">
      <HealthHeading eyebrow="身心健康 · 数据边界" description="只有真实绑定且已授权的设备，才会读取并展示服务端返回的健康数据。">
        <RefreshButton isReading={isReading} track={`${track}.button`} onPress={refresh} />
      </HealthHeading>
      {!writes.error && <ReadFailure read={read} track={`${track}.load`} />}
      {!isOfDevice && outcome}
      <div className="tv-panels">
        <DeviceBinding writes={writes} isFirst={devices?.length === 0} />
        {!devices && isReading && <LoadingSkeleton variant="rows" count={2} text="正在读取设备" />}
        {devices?.length === 0 && !isOutdated && <NoDevice />}
        {devices && device && (
          <>
            <DeviceList devices={devices} shown={device} isOutdated={isOutdated} onChoose={setChosen} />
            <DeviceData device={device} isOutdated={isOutdated} writes={writes}>
              {isOfDevice && outcome}
            </DeviceData>
          </>
        )}
        <HealthBoundaryNotice />
      </div>
    </div>
  );
}

function NoDevice() {
  const translate = useTranslate();
  return (
    <section className="tv-panel tv-empty">
      <Watch className="tv-icon" aria-hidden />
      <h2>{translate('尚未绑定健康设备')}</h2>
      <p>{translate('当前账号没有可用设备，因此本页不会展示心率、血氧、步数、睡眠或任何推测值。')}</p>
      <p className="tv-hint">{translate('使用上方设备编号或二维码图片绑定，再单独授权')}</p>
    </section>
  );
}

interface DeviceListProps {
  readonly devices: readonly HealthDevice[];
  readonly shown: HealthDevice;
  /** What they show may have been changed since. */
  readonly isOutdated: boolean;
  readonly onChoose: (id: BusinessId | '') => void;
}

function DeviceList({ devices, shown, isOutdated, onChoose }: DeviceListProps) {
  const translate = useTranslate();
  return (
    <Panel title="真实绑定设备" text={`共 ${devices.length} 台，只显示当前账号归属。`}>
      <div className="tv-choice">
        {devices.map((device) => (
          <button
            key={device.id}
            type="button"
            aria-pressed={device === shown}
            data-track={`${track}.setSelected`}
            onClick={() => onChoose(device.id)}
          >
            <span className="tv-buttons">
              <strong>{device.deviceLabel || device.deviceType || translate('健康设备')}</strong>
              <small className="tv-muted">{device.deviceCode || device.wearableMac || `${translate('设备')} #${device.id}`}</small>
              {isOutdated ? <span className="tv-tag">{translate('状态待回读')}</span> : <DeviceMarks device={device} />}
            </span>
          </button>
        ))}
      </div>
    </Panel>
  );
}

function DeviceMarks({ device: { deviceOnline, consentGranted } }: { readonly device: HealthDevice }) {
  const translate = useTranslate();
  return (
    <>
      {deviceOnline !== undefined && (
        <span className={`tv-status ${deviceOnline ? 'is-success' : ''}`}>{translate(deviceOnline ? '在线' : '离线')}</span>
      )}
      <span className={`tv-tag ${consentGranted ? 'is-success' : 'is-warning'}`}>{translate(consentGranted ? '已授权' : '未授权')}</span>
    </>
  );
}
