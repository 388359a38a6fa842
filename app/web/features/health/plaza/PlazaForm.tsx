import { useState } from 'react';
import type { PlazaOverview } from '#web/features/health/healthRecords.ts';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CheckField } from '#web/shared/ui/CheckField.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { choiceOf, type PlazaChoice, plazaTones } from './plazaPublishing.ts';

const track = 'pages/HealthPlazaPage';

interface PlazaFormProps extends Pick<PlazaOverview, 'templates'> {
  /** What was chosen for the publication whose outcome is open. */
  readonly open: Row | undefined;
  readonly isAgreed: boolean;
  /** Something else has to end first. */
  readonly isLocked: boolean;
  readonly isPublishing: boolean;
  readonly isReading: boolean;
  readonly onAgree: (isAgreed: boolean) => void;
  readonly onPublish: (choice: PlazaChoice) => void;
}

/** What becomes public is chosen, never typed. */
export function PlazaForm({ templates, open, isAgreed, isLocked, isPublishing, isReading, onAgree, onPublish }: PlazaFormProps) {
  const translate = useTranslate();
  const [choice, setChoice] = useState(() => choiceOf(open));
  const templateCode = choice.templateCode || templates[0]?.code;
  const template = templates.find(({ code }) => code === templateCode);
  return (
    <Panel title="发布一条匿名健康进展" text="不提供自由文本输入，公开内容完全由服务端固定模板生成。">
      <fieldset className="tv-stack" disabled={isLocked}>
        <div className="tv-choice is-wide" role="radiogroup" aria-label={translate('公开模板')}>
          {templates.map(({ code, title, preview }) => (
            <label key={code}>
              <input
                type="radio"
                name="plaza-template"
                checked={code === templateCode}
                data-track={`${track}.input`}
                onChange={() => setChoice({ ...choice, templateCode: code })}
              />
              <strong>{title}</strong>
              <small>{preview}</small>
            </label>
          ))}
        </div>
        <FormField title="表达语气" isGroup>
          <fieldset className="tv-choice" aria-label={translate('表达语气')}>
            {plazaTones.map(({ code, label }) => (
              <button
                key={code}
                type="button"
                aria-pressed={code === choice.toneCode}
                data-track={`${track}.setToneCode`}
                onClick={() => setChoice({ ...choice, toneCode: code })}
              >
                {translate(label)}
              </button>
            ))}
          </fieldset>
        </FormField>
        {template && (
          <div className="tv-well">
            <small className="tv-muted">{translate('公开预览')}</small>
            <p>{template.preview}</p>
          </div>
        )}
        <CheckField
          label="我确认主动公开以上匿名模板摘要；系统不会附带我的身份、自评答案、设备指标、报告或打卡备注。"
          checked={isAgreed}
          track={`${track}.input.2`}
          onChange={onAgree}
        />
      </fieldset>
      <div className="tv-buttons is-end">
        <CommandButton
          look="is-primary"
          text="确认匿名发布"
          busyText="正在发布…"
          isBusy={isPublishing}
          disabled={isReading || isLocked || !isAgreed || !template}
          track={`${track}.publish.2`}
          onPress={() => template && onPublish({ ...choice, templateCode: template.code })}
        />
      </div>
    </Panel>
  );
}
