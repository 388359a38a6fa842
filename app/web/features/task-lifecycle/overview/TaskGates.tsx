import { CircleCheck, CircleDashed } from 'lucide-react';
import { reviewGateLabel } from '#web/features/task-lifecycle/taskStates.ts';
import type { TaskView } from '#web/features/task-lifecycle/taskView.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import './TaskGates.css';

interface Gate {
  readonly label: string;
  readonly passed: boolean;
  readonly value: string;
  readonly detail: string;
}

/** What has to be passed before a task can be taken. */
export function TaskGates({ title, gates }: { readonly title: string; readonly gates: readonly Gate[] }) {
  return (
    <Panel title={title} heading="h3">
      <dl className="tv-facts">
        {gates.map((gate) => (
          <TaskGateCard key={gate.label} {...gate} />
        ))}
      </dl>
    </Panel>
  );
}

function TaskGateCard({ label, passed, value, detail }: Gate) {
  const translate = useTranslate();
  const Mark = passed ? CircleCheck : CircleDashed;
  return (
    <div className={`task-gate ${passed ? 'is-success' : 'is-warning'}`}>
      <dt>{translate(label)}</dt>
      <dd>
        <Mark className="tv-icon is-small" aria-label={translate(passed ? '已通过' : '未通过')} />
        {translate(value)}
      </dd>
      <dd>{translate(detail)}</dd>
    </div>
  );
}

const reviewPassed = { label: '人工审核', passed: true, value: '总后台审核已通过', detail: '以平台人工审核结果为准' };
const funding = { label: '支付与托管', detail: '发布资金状态以平台回执为准' };

export const payPendingGates: readonly Gate[] = [reviewPassed, { ...funding, passed: false, value: '等待托管支付' }];

export const marketGates = ({ reviewGatePassed, fundingGatePassed, detail }: TaskView): readonly Gate[] => [
  reviewGatePassed ? reviewPassed : { ...reviewPassed, passed: false, value: reviewGateLabel(detail.publishReviewStatus) },
  { ...funding, passed: fundingGatePassed, value: fundingGatePassed ? '资金门禁已满足' : '尚未完成支付发布' },
];

export const projectGates: readonly Gate[] = [
  { label: '内部项目', passed: true, value: '免人工审核、免托管支付', detail: '创建即建群，成员由发起人邀请、对方接受后进入' },
];
