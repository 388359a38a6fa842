import { NavigationType, useLocation, useNavigationType } from 'react-router';
import { healthApi } from '#web/features/health/healthApi.ts';
import type { HealthReport } from '#web/features/health/healthRecords.ts';
import { useHealthRead } from '#web/features/health/useHealthRead.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Figures } from '#web/shared/ui/Figures.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { HealthLoopPage } from './HealthLoopPage.tsx';
import { ReportList } from './ReportList.tsx';

async function readReport(id: BusinessId): Promise<HealthReport> {
  const report = await healthApi.reportDetail(id);
  if (!report.exists) throw new Error('报告不存在或不属于当前账号');
  return report;
}

/** What one check-in has brought. In the place of a report that cannot be read stand the others. */
export function SingleReport({ id }: { readonly id: BusinessId }) {
  const translate = useTranslate();
  const read = useHealthRead(() => readReport(id), '单次报告读取失败');
  const { data: report, error } = read;
  const { state } = useLocation();
  // The browser keeps the state of a page to which somebody comes back much later.
  const isNew = useNavigationType() === NavigationType.Push && state?.justCreated === true;
  const back = <PageBack to="/health/reports" label="返回报告列表" />;
  if (!report && error) {
    return (
      <>
        {back}
        <ReportList missing={[read]} />
      </>
    );
  }
  return (
    <HealthLoopPage
      step="report"
      reads={[read]}
      state={isNew && <span className="tv-tag is-success">{translate('刚刚生成')}</span>}
      aside={report && <Identity report={report} />}
    >
      {back}
      {report ? <ReportPanels report={report} /> : <LoadingSkeleton variant="detail" text="正在读取单次报告…" />}
    </HealthLoopPage>
  );
}

function ReportPanels({ report }: { readonly report: HealthReport }) {
  const translate = useTranslate();
  const { score, summary, sleepScore, stressScore, vitalityScore, createTime, recommendations } = report;
  const figures = [
    { label: '本次综合分', value: score ?? '—' },
    { label: '睡眠恢复', value: sleepScore ?? translate('未采集') },
    { label: '压力状态', value: stressScore ?? translate('未采集') },
    { label: '活力状态', value: vitalityScore ?? translate('未采集') },
  ];
  return (
    <>
      <Panel title={`单次报告 · ${timeText(createTime, '时间待回读')}`}>
        <p>{translate(summary || '本次摘要待生成。')}</p>
      </Panel>
      <Figures look="tv-panel" label="本次报告维度" items={figures} />
      <Panel title="本次建议">
        {recommendations.length > 0 ? (
          <div className="tv-prose">
            <ol>
              {recommendations.map(({ title, content }) => (
                <li key={`${title} ${content}`}>
                  <strong>{translate(title || '状态建议')}</strong>　{content}
                </li>
              ))}
            </ol>
          </div>
        ) : (
          <p>
            <strong>{translate('暂无附加建议')}</strong>
            <br />
            {translate('报告仍保留本次真实打卡摘要。')}
          </p>
        )}
        <p className="tv-hint">{translate('报告与打卡一一对应')}</p>
      </Panel>
    </>
  );
}

function Identity({ report: { reportId, sourceCheckinId } }: { readonly report: HealthReport }) {
  const translate = useTranslate();
  return (
    <Panel title="报告身份">
      <p className="tv-hint">{translate('只回读当前登录账号有权查看的数据。')}</p>
      <Facts
        look="is-rows"
        items={[
          { label: '报告类型', value: translate('单次打卡报告') },
          { label: '可见范围', value: translate('仅自己可见') },
        ]}
      />
      <ProofDetails
        items={[
          { label: '报告编号', value: reportId },
          { label: '来源打卡', value: sourceCheckinId },
        ]}
        track="pages/HealthReportPage.proof"
      />
    </Panel>
  );
}
