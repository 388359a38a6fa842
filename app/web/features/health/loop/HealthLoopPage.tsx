import type { ReactNode } from 'react';
import { HealthBoundaryNotice, HealthErrorLine, HealthFlowBar, HealthHeading } from '#web/features/health/HealthUi.tsx';

const steps = {
  assessment: { eyebrow: '身心健康 · 第 1 步', description: '用五个简短问题记录当下状态，结果只用于生成你的今日计划。' },
  plan: { eyebrow: '身心健康 · 第 2 步', description: '计划来自你的今日或最近一次自评，只保留可以低负担完成的行动。' },
  checkin: { eyebrow: '身心健康 · 第 3 步', description: '一天可以多次记录；每次提交都会生成一份对应的单次报告。' },
  report: { eyebrow: '身心健康 · 第 4 步', description: '每份报告只对应一次打卡，不用周趋势替代本次状态。' },
};

interface HealthLoopPageProps {
  readonly step: keyof typeof steps;
  /** What the page stands on. The first failure among them is shown. */
  readonly reads: readonly { readonly error: string; readonly refresh: () => unknown }[];
  /** How far things are today, or the way to read them again. */
  readonly state?: ReactNode;
  readonly aside?: ReactNode;
  readonly children: ReactNode;
}

/** The frame of the four pages through which a day goes. */
export function HealthLoopPage({ step, reads, state, aside, children }: HealthLoopPageProps) {
  const failed = reads.filter(({ error }) => error);
  return (
    <div className="tv-stack">
      <HealthHeading {...steps[step]}>{state}</HealthHeading>
      <HealthFlowBar current={step} />
      <HealthErrorLine message={failed[0]?.error ?? ''} onRetry={() => Promise.all(failed.map(({ refresh }) => refresh()))} />
      <div className="tv-columns">
        <div className="tv-panels">{children}</div>
        <aside className="tv-panels tv-side">
          {aside}
          <HealthBoundaryNotice />
        </aside>
      </div>
    </div>
  );
}
