import { useParams } from 'react-router';
import { ReportList } from '#web/features/health/loop/ReportList.tsx';
import { SingleReport } from '#web/features/health/loop/SingleReport.tsx';

export default function HealthReportPage() {
  const { reportId = '' } = useParams();
  return Number(reportId) > 0 ? <SingleReport key={reportId} id={reportId} /> : <ReportList />;
}
