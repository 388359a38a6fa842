import { Link } from 'react-router';
import type { HealthAssessment } from '#web/features/health/healthRecords.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';

interface AssessmentResultProps {
  /** Undefined until it was read. */
  readonly status: HealthAssessment | undefined;
  readonly isOfToday: boolean;
  readonly isReading: boolean;
  /** What became of the assessment that was just sent. */
  readonly notice: string;
}

export function AssessmentResult({ status, isOfToday, isReading, notice }: AssessmentResultProps) {
  const translate = useTranslate();
  const result = status?.result;
  return (
    <Panel title={isOfToday ? '今日自评结果' : '最近一次结果'}>
      <FocusedNotice tone="success" text={translate(notice)} />
      <p className="tv-hint">{translate('没有今日结果时只回读最近一次，不冒充今日数据。')}</p>
      {!status && isReading && <LoadingSkeleton variant="rows" count={3} text="正在读取自评结果…" />}
      {status && !result && <PageMessage title="暂无可用自评" detail="完成左侧问题后，这里会显示真实结果。" />}
      {result && <Scores result={result} isOfToday={isOfToday} />}
    </Panel>
  );
}

interface ScoresProps {
  readonly result: NonNullable<HealthAssessment['result']>;
  readonly isOfToday: boolean;
}

function Scores({ result: { score, level, summary, dimensions }, isOfToday }: ScoresProps) {
  const translate = useTranslate();
  return (
    <>
      <p>
        <b className="tv-money is-large">{score ?? '—'}</b> {translate('分')} · {translate(level || '状态待评估')}
      </p>
      <p>{translate(summary || '完成今日自评后生成状态摘要。')}</p>
      {dimensions.map(({ key, label, score: part }) => (
        <div key={key || label} className="tv-field">
          <span className="tv-field-foot">
            <span>{label}</span>
            <b className="tv-number">{part ?? '—'}</b>
          </span>
          {part !== undefined && <progress className="tv-meter" max={100} value={part} aria-label={label} />}
        </div>
      ))}
      <Link
        className={`tv-button is-block ${isOfToday ? 'is-primary' : ''}`}
        to="/health/plan"
        data-track="pages/HealthAssessmentPage.navigate"
      >
        {translate('查看今日计划')}
      </Link>
    </>
  );
}
