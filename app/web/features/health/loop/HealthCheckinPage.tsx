import { HealthDeviceTruthPanel } from '#web/features/health/HealthUi.tsx';
import { healthApi } from '#web/features/health/healthApi.ts';
import { useHealthDevices } from '#web/features/health/useHealthDevices.ts';
import { CheckinForm } from './CheckinForm.tsx';
import { todaysCount } from './checkinForm.ts';
import { HealthLoopPage } from './HealthLoopPage.tsx';
import { LatestCheckins } from './LatestCheckins.tsx';
import { PlanToCome } from './PlanPanels.tsx';
import { useDailyRead } from './useDailyRead.ts';

const readCheckins = () => Promise.all([healthApi.todayPlan(), healthApi.checkinPage()]);

export default function HealthCheckinPage() {
  const read = useDailyRead(readCheckins, '健康打卡读取失败');
  const devices = useHealthDevices();
  const [plan, records] = read.data ?? [];
  return (
    <HealthLoopPage
      step="checkin"
      reads={[read, devices]}
      state={records && <span className="tv-tag">{`今日 ${todaysCount(records.list)} 次`}</span>}
      aside={
        <>
          <LatestCheckins records={records?.list} isReading={read.isReading} />
          <HealthDeviceTruthPanel truth={devices.truth} />
        </>
      }
    >
      {plan && records ? (
        <CheckinForm plan={plan} records={records.list} readAgain={read.refresh} />
      ) : (
        <PlanToCome isReading={read.isReading} />
      )}
    </HealthLoopPage>
  );
}
