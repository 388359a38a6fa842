import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import type { AcceptanceCheck } from './acceptanceChecks.ts';
import { longestReason } from './nodeReview.ts';

interface CriteriaChecklistProps {
  readonly checks: readonly AcceptanceCheck[];
  readonly locked: boolean;
  readonly onChange: (checks: readonly AcceptanceCheck[]) => void;
}

const track = 'features/task-lifecycle/TaskNodeAcceptance';
const answers = [
  { status: 'approved', label: '符合' },
  { status: 'rejected', label: '不符合' },
] as const;

/** What a delivery is held against, one by one. */
export function CriteriaChecklist({ checks, locked, onChange }: CriteriaChecklistProps) {
  const translate = useTranslate();
  const change = (at: number, fields: Partial<AcceptanceCheck>) =>
    onChange(checks.map((check, place) => (place === at ? { ...check, ...fields } : check)));
  const met = checks.filter(({ status }) => status === 'approved').length;
  return (
    <Panel
      title={`${translate('逐项核对标准')} ${met}/${checks.length} ${translate('符合')}`}
      heading="h3"
      aria-label={translate('逐项验收标准')}
    >
      <ol className="tv-rows tv-checks">
        {checks.map(({ id, seq, text, status, reason = '' }, at) => (
          <li key={id}>
            <p>{`${seq}. ${text}`}</p>
            {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is no flex container in every browser. */}
            <div className="tv-segments" role="group" aria-label={`${translate('标准')} ${at + 1}`}>
              {answers.map((answer) => (
                <button
                  key={answer.status}
                  type="button"
                  aria-label={`${translate(answer.label)} ${at + 1}`}
                  aria-pressed={status === answer.status}
                  disabled={locked}
                  data-track={`${track}.edit`}
                  onClick={() => change(at, { status: answer.status })}
                >
                  {translate(answer.label)}
                </button>
              ))}
            </div>
            <input
              className="tv-input"
              aria-label={`${translate('核对说明')} ${at + 1}`}
              placeholder={translate('核对说明')}
              maxLength={longestReason}
              disabled={locked}
              value={reason}
              data-track={`${track}.input`}
              onChange={({ target }) => change(at, { reason: target.value })}
            />
          </li>
        ))}
      </ol>
    </Panel>
  );
}
