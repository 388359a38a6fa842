import { HealthDeviceTruthPanel } from '#web/features/health/HealthUi.tsx';
import { healthApi } from '#web/features/health/healthApi.ts';
import { useHealthDevices } from '#web/features/health/useHealthDevices.ts';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { HealthLoopPage } from './HealthLoopPage.tsx';
import { PlanBasis, PlanPanel, PlanToCome } from './PlanPanels.tsx';
import { useDailyRead } from './useDailyRead.ts';

const readPlan = () => Promise.all([healthApi.todayPlan(), healthApi.assessmentToday()]);

export default function HealthPlanPage() {
  const read = useDailyRead(readPlan, '今日计划读取失败');
  const devices = useHealthDevices();
  const [plan, assessment] = read.data ?? [];
  return (
    <HealthLoopPage
      step="plan"
      reads={[read, devices]}
      state={<RefreshButton isReading={read.isReading} track="pages/HealthPlanPage.load" onPress={read.refresh} />}
      aside={
        <>
          {plan && assessment && <PlanBasis plan={plan} assessment={assessment} isOfToday={read.isOfToday} />}
          <HealthDeviceTruthPanel truth={devices.truth} />
        </>
      }
    >
      {plan ? <PlanPanel plan={plan} /> : <PlanToCome isReading={read.isReading} />}
    </HealthLoopPage>
  );
}
