import { ChevronRight } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Link } from 'react-router';
import { healthApi } from '#web/features/health/healthApi.ts';
import type { HealthReport } from '#web/features/health/healthRecords.ts';
import { useHealthRead } from '#web/features/health/useHealthRead.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { HealthLoopPage } from './HealthLoopPage.tsx';
import { ScorePlot } from './ScorePlot.tsx';

const readReports = () => healthApi.reportPage().then(({ list }) => list);

interface ReportListProps {
  /** The reading of a report that was looked for and not found. */
  readonly missing?: ComponentProps<typeof HealthLoopPage>['reads'];
}

export function ReportList({ missing = [] }: ReportListProps) {
  const read = useHealthRead(readReports, '单次报告读取失败');
  const { data: reports, isReading } = read;
  return (
    <HealthLoopPage step="report" reads={[...missing, read]}>
      <Panel title="历史单次报告" text={reports ? `共 ${reports.length} 条当前页真实报告；点击查看与该次打卡对应的详情。` : ''}>
        {!reports && isReading && <LoadingSkeleton variant="rows" text="正在读取单次报告…" />}
        {reports?.length === 0 && <PageMessage title="暂无单次报告" detail="完成一次健康打卡后会自动生成。" />}
        {reports && <ScorePlot reports={reports} />}
        <ul className="tv-rows">
          {reports?.map((report) => (
            <li key={report.reportId}>
              <ReportRow report={report} />
            </li>
          ))}
        </ul>
      </Panel>
    </HealthLoopPage>
  );
}

function ReportRow({ report }: { readonly report: HealthReport }) {
  const { reportId, createTime, summary, score } = report;
  return (
    <Link className="tv-row" to={`/health/reports/${reportId}`} data-track="pages/HealthReportPage.NavLink">
      <span className="tv-row-main">
        <strong>{`单次报告 · ${timeText(createTime, '时间待回读')}`}</strong>
        <small>{summary}</small>
      </span>
      <span className="tv-row-end">
        <b className="tv-money">{`${score ?? '—'} 分`}</b>
        <ChevronRight className="tv-icon is-small" aria-hidden />
      </span>
    </Link>
  );
}
