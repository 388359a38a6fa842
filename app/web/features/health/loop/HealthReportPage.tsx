import { useParams } from 'react-router';
import { ReportList } from './ReportList.tsx';
import { SingleReport } from './SingleReport.tsx';

export default function HealthReportPage() {
  const { reportId = '' } = useParams();
  return Number(reportId) > 0 ? <SingleReport key={reportId} id={reportId} /> : <ReportList />;
}
