import { Watch } from 'lucide-react';
import { useState } from 'react';
import { HealthBoundaryNotice, HealthErrorLine, HealthHeading } from '#web/features/health/HealthUi.tsx';
import type { HealthDevice } from '#web/features/health/healthRecords.ts';
import { OpenWriteNotice } from '#web/features/health/OpenWriteNotice.tsx';
import { useHealthDevices } from '#web/features/health/useHealthDevices.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FollowedNotice } from '#web/shared/ui/FollowedNotice.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { DeviceBinding } from './DeviceBinding.tsx';
import { DeviceData } from './DeviceData.tsx';
import { useDeviceWrites } from './useDeviceWrites.ts';

const track = 'pages/HealthDevicesPage';

/** The watch that the user wears, and whether the service may read what it measures. */
export function DevicesView() {
  const translate = useTranslate();
  const { devices, loading, error, reload, readAgain } = useHealthDevices();
  const writes = useDeviceWrites({ reload, readAgain });
  const [chosen, setChosen] = useState<BusinessId | ''>('');
  const device = devices?.find(({ id }) => id === chosen) ?? devices?.[0];
  return (
    <div className="tv-stack">
      <HealthHeading eyebrow="身心健康 · 数据边界" description="只有真实绑定且已授权的设备，才会读取并展示服务端返回的健康数据。">
        <RefreshButton isReading={loading} track={`${track}.button`} onPress={reload} />
      </HealthHeading>
      <HealthErrorLine message={writes.error ? '' : error} />
      {writes.isOpen ? (
        <OpenWriteNotice reason={writes.error} isBusy={loading} track={track} onCheck={writes.acknowledge} />
      ) : (
        <FollowedNotice tone="error" text={translate(writes.error)} />
      )}
      <FollowedNotice tone="success" text={translate(writes.notice)} />
      <div className="tv-panels">
        <DeviceBinding writes={writes} isFirst={devices?.length === 0} />
        {!devices && loading && <LoadingSkeleton variant="rows" count={2} text="正在读取设备" />}
        {devices?.length === 0 && <NoDevice />}
        {devices && device && (
          <>
            <DeviceList devices={devices} shown={device} onChoose={setChosen} />
            <DeviceData device={device} writes={writes} />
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
  readonly onChoose: (id: BusinessId | '') => void;
}

function DeviceList({ devices, shown, onChoose }: DeviceListProps) {
  const translate = useTranslate();
  return (
    <section className="tv-panel">
      <header className="tv-panel-head">
        <h2>{translate('真实绑定设备')}</h2>
        <p>{translate(`共 ${devices.length} 台，只显示当前账号归属。`)}</p>
      </header>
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
              <DeviceMarks device={device} />
            </span>
          </button>
        ))}
      </div>
    </section>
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
