import type { LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { type Fact, Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';
import { StepList, stepsUntil } from '#web/shared/ui/StepList.tsx';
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
  const steps = labels.map((label) => ({ key: label, label }));
  return (
    <nav className="tv-panel" aria-label={translate(name)}>
      <StepList steps={stepsUntil(steps, position)} />
    </nav>
  );
}

/** Who has to act, and what happens to the money. How the record stands is said in its head. */
export function TaskResponsibilityStrip({ items }: { readonly items: readonly Fact[] }) {
  const translate = useTranslate();
  return (
    <section className="tv-panel" aria-label={translate('当前责任与资金状态')}>
      <Facts items={items.map((item) => ({ ...item, value: translate(item.value) }))} />
    </section>
  );
}

export const TaskClosureHeading = PanelHead;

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

/** Takes the place of a whole page. */
export const TaskDetailState = ({ copy, ...state }: { readonly copy: string } & Omit<ComponentProps<typeof PageMessage>, 'detail'>) => (
  <PageMessage {...state} detail={copy} />
);

/** Why something on the page could not be read or done; nothing while it could. */
export function TaskWorkflowNotice({ title, copy }: { readonly title: string; readonly copy: string }) {
  const translate = useTranslate();
  return <Notice tone="error" title={translate(title)} text={translate(copy)} />;
}
