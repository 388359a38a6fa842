import { Check, CircleAlert, CircleCheck, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import '#web/shared/ui/loading/loading.css';
import './closureWidgets.css';

/** Pieces that the pages of a task's life share. They take their texts in Chinese. */

export type LifecycleStep = (typeof taskLifecycleSteps)[number]['key'];

export const taskLifecycleSteps = [
  { key: 'planning', label: '规划' },
  { key: 'review', label: '审核' },
  { key: 'escrow', label: '托管' },
  { key: 'claim', label: '领取' },
  { key: 'delivery', label: '交付' },
  { key: 'settlement', label: '验收结算' },
  { key: 'final', label: '整单确认' },
] as const;

export const TaskLifecycleStrip = ({ active }: { readonly active: LifecycleStep }) => (
  <LifecycleStrip
    name="任务生命周期"
    labels={taskLifecycleSteps.map(({ label }) => label)}
    position={taskLifecycleSteps.findIndex(({ key }) => key === active)}
  />
);

interface LifecycleStripProps {
  readonly name: string;
  readonly labels: readonly string[];
  /** The step that is under way. */
  readonly position: number;
}

export function LifecycleStrip({ name, labels, position }: LifecycleStripProps) {
  const translate = useTranslate();
  return (
    <nav aria-label={translate(name)}>
      <ol className="tv-steps">
        {labels.map((label, at) => (
          <li
            key={label}
            className={at < position ? 'is-complete' : at === position ? 'is-active' : 'is-upcoming'}
            aria-current={at === position ? 'step' : undefined}
          >
            <span className="tv-step-mark">{at < position ? <Check className="tv-icon" aria-hidden /> : at + 1}</span>
            {translate(label)}
          </li>
        ))}
      </ol>
    </nav>
  );
}

interface Responsibility {
  readonly label: string;
  readonly value: string;
  readonly tone?: 'success' | 'warning' | 'danger' | 'primary';
}

export function TaskResponsibilityStrip({ items }: { readonly items: readonly Responsibility[] }) {
  const translate = useTranslate();
  return (
    <section aria-label={translate('当前责任与资金状态')}>
      <dl className="tv-facts">
        {items.map(({ label, value, tone = 'plain' }) => (
          <div key={label}>
            <dt>{translate(label)}</dt>
            <dd className={`closure-tone is-${tone}`}>{translate(value)}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

interface TaskClosureHeadingProps {
  readonly icon?: LucideIcon;
  readonly eyebrow: string;
  readonly title: string;
  readonly aside?: string;
}

export function TaskClosureHeading({ icon: Icon, eyebrow, title, aside }: TaskClosureHeadingProps) {
  const translate = useTranslate();
  return (
    <header className="tv-panel-head">
      <small>{translate(eyebrow)}</small>
      {Icon && <Icon className="tv-icon closure-icon" aria-hidden />}
      <h3>{translate(title)}</h3>
      {aside && <span>{translate(aside)}</span>}
    </header>
  );
}

interface TaskClosureMetricProps {
  readonly icon: LucideIcon;
  readonly label: string;
  readonly value: string;
  readonly detail?: string;
}

/** Stands in a `tv-figures` list. */
export function TaskClosureMetric({ icon: Icon, label, value, detail }: TaskClosureMetricProps) {
  const translate = useTranslate();
  return (
    <div>
      <dt>
        <Icon className="tv-icon is-small closure-icon" aria-hidden /> {translate(label)}
      </dt>
      <dd>{value}</dd>
      {detail && <dd>{detail}</dd>}
    </div>
  );
}

interface TaskDetailStateProps {
  readonly title: string;
  readonly copy: string;
  readonly action?: ReactNode;
  readonly error?: boolean;
  readonly loading?: boolean;
}

/** Takes the place of a whole page. */
export function TaskDetailState({ title, copy, action, error = false, loading = false }: TaskDetailStateProps) {
  const translate = useTranslate();
  if (loading) {
    return (
      <LoadingSkeleton variant="detail" text={title}>
        <p>{translate(copy)}</p>
      </LoadingSkeleton>
    );
  }
  const Mark = error ? CircleAlert : CircleCheck;
  return (
    <section className={`tv-empty${error ? ' is-error' : ''}`}>
      <Mark className="tv-icon" aria-hidden />
      <h2>{translate(title)}</h2>
      <p>{translate(copy)}</p>
      {action}
    </section>
  );
}

interface TaskWorkflowNoticeProps {
  readonly title: string;
  readonly copy: string;
  readonly error?: boolean;
}

export function TaskWorkflowNotice({ title, copy, error = false }: TaskWorkflowNoticeProps) {
  const translate = useTranslate();
  const Mark = error ? CircleAlert : CircleCheck;
  return (
    <div className={`tv-notice ${error ? 'is-error' : 'is-success'}`} role={error ? 'alert' : 'status'}>
      <Mark className="tv-icon" aria-hidden />
      <div>
        <strong>{translate(title)}</strong>
        <p>{translate(copy)}</p>
      </div>
    </div>
  );
}
