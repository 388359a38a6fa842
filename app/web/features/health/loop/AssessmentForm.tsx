import { type FormEvent, useState } from 'react';
import { HealthErrorLine } from '#web/features/health/HealthUi.tsx';
import type { HealthAssessmentAnswers } from '#web/features/health/healthApi.ts';
import { useWrites } from '#web/shared/commands/runOperation.ts';
import { fieldsLike, useKeptFields } from '#web/shared/commands/useKeptFields.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { TextArea } from '#web/shared/ui/TextArea.tsx';
import { assessmentQuestions, blankAssessment, isAnswered, unansweredCount } from './assessmentQuestions.ts';
import { shanghaiDayKey } from './shanghaiDay.ts';

const track = 'pages/HealthAssessmentPage';

interface AssessmentFormProps {
  /** There is one of today already, so that its plan comes next. */
  readonly isAgain: boolean;
  /** Gives what is said then, and whether it is certain that the service has just these answers. */
  readonly onSubmit: (answers: HealthAssessmentAnswers) => Promise<{ readonly said: string; readonly isCertain: boolean }>;
}

/** Five questions about how the user is. What was sent stays for that day: it may be sent again as another assessment. */
export function AssessmentForm({ isAgain, onSubmit }: AssessmentFormProps) {
  const translate = useTranslate();
  const [typed, write, forget] = useKeptFields('health-assessment', fieldsLike(blankAssessment));
  const { busy: isBusy, error, write: carryOut } = useWrites();
  const [sentOn, setSentOn] = useState('');
  const isOver = sentOn !== '' && sentOn !== shanghaiDayKey();
  const form = isOver ? blankAssessment : { ...blankAssessment, ...typed };
  const missing = unansweredCount(form);

  function edit(change: Partial<typeof form>) {
    setSentOn('');
    write({ ...form, ...change });
  }

  async function send(answers: HealthAssessmentAnswers) {
    const { said, isCertain } = await onSubmit(answers);
    setSentOn(shanghaiDayKey());
    if (isCertain) forget();
    return said;
  }

  function submit(event: FormEvent) {
    event.preventDefault();
    if (!isAnswered(form) || isBusy) return;
    void carryOut(() => send(form), '健康自评提交失败');
  }

  return (
    <Panel title="今日五维自评" text="请选择最接近当前真实状态的一项。" onSubmit={submit}>
      <fieldset className="tv-stack" disabled={isBusy}>
        {assessmentQuestions.map(({ key, question, options }, at) => (
          <FormField key={key} title={`${at + 1}. ${translate(question)}`} isGroup>
            <div className="tv-choice" role="radiogroup" aria-label={translate(question)}>
              {options.map(([value, label]) => (
                <label key={value}>
                  <input
                    type="radio"
                    name={key}
                    checked={form[key] === value}
                    data-track={`${track}.input`}
                    onChange={() => edit({ [key]: value })}
                  />
                  {translate(label)}
                </label>
              ))}
            </div>
          </FormField>
        ))}
        <TextArea
          label="补充说明（可选）"
          rows={3}
          longest={500}
          placeholder="只记录你愿意保存的日常状态信息"
          value={form.assessmentNote}
          track={`${track}.textarea`}
          onChange={(assessmentNote) => edit({ assessmentNote })}
        />
      </fieldset>
      <HealthErrorLine message={error} />
      <div className="tv-formfoot">
        <p className="tv-hint">{missing > 0 && `还有 ${missing} 题未选`}</p>
        <CommandButton
          look={isAgain ? '' : 'is-primary'}
          text="提交自评并生成今日计划"
          busyText="正在生成计划…"
          isBusy={isBusy}
          disabled={missing > 0}
          track={`${track}.button`}
        />
      </div>
    </Panel>
  );
}
