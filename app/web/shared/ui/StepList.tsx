import { Check, X } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

export interface Step {
  readonly key: string;
  readonly label: string;
  readonly status: 'complete' | 'active' | 'upcoming' | 'terminated';
}

const marks = {
  complete: { Mark: Check, name: '已完成' },
  active: undefined,
  upcoming: undefined,
  terminated: { Mark: X, name: '已终止' },
};

/** How far something is on its way. */
export function StepList({ steps, label }: { readonly steps: readonly Step[]; readonly label?: string }) {
  const translate = useTranslate();
  return (
    <ol className="tv-steps" aria-label={label && translate(label)}>
      {steps.map(({ key, label, status }, at) => {
        const mark = marks[status];
        return (
          <li key={key} className={`is-${status}`} aria-current={status === 'active' ? 'step' : undefined}>
            <span className="tv-step-mark">
              {mark ? <mark.Mark className="tv-icon" role="img" aria-label={translate(mark.name)} /> : at + 1}
            </span>
            {translate(label)}
          </li>
        );
      })}
    </ol>
  );
}

/** The steps before the given position are complete. */
export const stepsUntil = <Named extends Omit<Step, 'status'>>(steps: readonly Named[], position: number): readonly (Named & Step)[] =>
  steps.map((step, at) => ({ ...step, status: at < position ? 'complete' : at === position ? 'active' : 'upcoming' }));
