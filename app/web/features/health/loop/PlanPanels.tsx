import { Circle, CircleCheck } from 'lucide-react';
import { Link, useNavigate } from 'react-router';
import { HealthNothing } from '#web/features/health/HealthUi.tsx';
import type { HealthAssessment, HealthPlan, HealthPlanItem } from '#web/features/health/healthRecords.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { checkinItemLabel } from './checkinForm.ts';

const track = 'pages/HealthPlanPage';

/** What to do today, and how much of it is done. */
export function PlanPanel({ plan }: { readonly plan: HealthPlan }) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const { id, planDate, summary, sourceLabel, completedCount, totalCount, items } = plan;
  const record = (
    <div className="tv-formfoot">
      <p>{translate(id ? summary || '请按当前计划记录行动。' : noPlanText)}</p>
      <CommandButton
        look="is-primary"
        text="记录本次完成情况"
        disabled={!id}
        track={`${track}.navigate`}
        onPress={() => navigate('/health/checkin')}
      />
    </div>
  );
  return (
    <Panel
      title={`${planDate || translate('今日')}${translate('健康计划')}`}
      aside={<span className="tv-tag is-info">{translate(sourceLabel || '来源待回读')}</span>}
    >
      {items.length > 0 ? (
        <>
          {record}
          <div className="tv-field">
            <span className="tv-field-foot">
              <span className="tv-label">{translate('今日进度')}</span>
              <span className="tv-count">{`${completedCount} / ${totalCount}`}</span>
            </span>
            <progress className="tv-meter" max={totalCount || 1} value={completedCount} aria-label={translate('今日进度')} />
          </div>
          <ul className="tv-rows">
            {items.map((item) => (
              <PlanItem key={item.id || item.key} item={item} />
            ))}
          </ul>
        </>
      ) : (
        <>
          <PageMessage title="暂无今日计划" detail="请先完成健康自评，再刷新本页。" action={<AssessmentLink />} />
          {record}
        </>
      )}
    </Panel>
  );
}

/** Stands where the plan will be. */
export function PlanToCome({ isReading }: { readonly isReading: boolean }) {
  if (isReading) return <LoadingSkeleton variant="detail" text="正在读取今日计划…" />;
  return (
    <section className="tv-panel">
      <HealthNothing title="还没有读到今日计划" text="读取成功后，这里会显示今天的行动。" />
    </section>
  );
}

export const noPlanText = '尚未生成今日计划，请先完成自评。';

export function AssessmentLink() {
  const translate = useTranslate();
  return (
    <Link className="tv-button is-primary" to="/health/assessment" data-track={`${track}.assessment`}>
      {translate('去完成自评')}
    </Link>
  );
}

function PlanItem({ item }: { readonly item: HealthPlanItem }) {
  const translate = useTranslate();
  const { description, done, completedCount, targetCount } = item;
  const Mark = done ? CircleCheck : Circle;
  return (
    <li className="tv-row">
      <Mark className="tv-icon" role="img" aria-label={translate(done ? '已完成' : '未完成')} />
      <div className="tv-row-main">
        <strong>{translate(checkinItemLabel(item))}</strong>
        <small>{description}</small>
      </div>
      <span className="tv-row-end">{`${completedCount}/${targetCount}`}</span>
    </li>
  );
}

interface PlanBasisProps {
  readonly plan: HealthPlan;
  readonly assessment: HealthAssessment;
  readonly isOfToday: boolean;
}

/** On which assessment the plan stands. */
export function PlanBasis({ plan, assessment, isOfToday }: PlanBasisProps) {
  const translate = useTranslate();
  const { sourceLabel, sourceAssessmentId, status } = plan;
  const { todayCompleted, latestAssessmentId } = assessment;
  const assessed = todayCompleted && isOfToday ? '今日已完成' : '沿用最近一次';
  return (
    <Panel title="计划依据">
      <p className="tv-hint">{translate('明确告诉你系统用了哪次自评。')}</p>
      <Facts
        look="is-rows"
        items={[
          { label: '计划来源', value: translate(sourceLabel || '待回读') },
          { label: '自评状态', value: translate(latestAssessmentId || todayCompleted ? assessed : '尚未自评') },
          { label: '计划状态', value: translate(status || '待生成') },
        ]}
      />
      <ProofDetails items={[{ label: '自评编号', value: sourceAssessmentId || latestAssessmentId }]} track={`${track}.proof`} />
    </Panel>
  );
}
