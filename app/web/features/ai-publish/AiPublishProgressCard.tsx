import { Check, X } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

const steps = [
  { id: 'queued', label: '已入队列' },
  { id: 'planning', label: '生成方案' },
  { id: 'decomposing', label: '拆分节点与预检简报' },
  { id: 'completed', label: '进入人工审核' },
] as const;

type StepState = 'pending' | 'active' | 'done' | 'failed';

/** The steps of the work that goes on without the user. A failure shows where the plan is made; a cancelled work shows none. */
export function publishProgressSteps(state: string): readonly { readonly id: string; readonly label: string; readonly state: StepState }[] {
  const isFailed = state === 'failed';
  const position = steps.findIndex(({ id }) => id === (isFailed ? 'planning' : state));
  const stateAt = (at: number): StepState => {
    if (at < position || state === 'completed') return 'done';
    if (at > position) return 'pending';
    return isFailed ? 'failed' : 'active';
  };
  return steps.map((step, at) => ({ ...step, state: stateAt(at) }));
}

const looks = { pending: '', active: 'is-active', done: 'is-complete', failed: 'is-terminated' };
const marks = { pending: undefined, active: undefined, done: Check, failed: X };

export function AiPublishProgressCard({ state }: { readonly state: string }) {
  const translate = useTranslate();
  return (
    <ol className="tv-steps" aria-label={translate('后台智能生成进度')}>
      {publishProgressSteps(state).map((step, at) => {
        const Mark = marks[step.state];
        return (
          <li key={step.id} className={looks[step.state]} aria-current={step.state === 'active' ? 'step' : undefined}>
            <span className="tv-step-mark">{Mark ? <Mark className="tv-icon" aria-hidden /> : at + 1}</span>
            {translate(step.label)}
          </li>
        );
      })}
    </ol>
  );
}
