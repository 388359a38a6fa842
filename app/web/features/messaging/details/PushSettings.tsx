import { useState } from 'react';
import { notifyLevelLabel, notifyLevels, previewPolicies, previewPolicyLabel } from '#web/features/messaging/imLabels.ts';
import type { PushChoice, PushPreference } from '#web/features/messaging/imRecords.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { PanelSection, trackOf } from './PanelSection.tsx';

interface PushSettingsProps {
  readonly saved: PushPreference | undefined;
  readonly saving: boolean;
  readonly onSave: (choice: PushChoice) => void;
}

/** When this conversation may disturb, and with what. */
export function PushSettings({ saved, saving, onSave }: PushSettingsProps) {
  const translate = useTranslate();
  const [chosen, setChosen] = useState<Partial<PushChoice>>({});
  const notifyLevel = chosen.notifyLevel ?? saved?.notifyLevel ?? 'all';
  const previewPolicy = chosen.previewPolicy ?? saved?.previewPolicy ?? 'sender_only';
  return (
    <PanelSection heading={translate('消息推送')}>
      <p className="tv-hint">{translate('覆盖全局设置；消息免打扰仍优先。完全隐藏时不显示发送者和正文。')}</p>
      <Segments
        name={translate('消息推送')}
        options={notifyLevels}
        labelOf={notifyLevelLabel}
        value={notifyLevel}
        track="setNotifyLevel"
        onChoose={(level) => setChosen({ ...chosen, notifyLevel: level })}
      />
      <h4 className="tv-label">{translate('消息预览')}</h4>
      <Segments
        name={translate('消息预览')}
        options={previewPolicies}
        labelOf={previewPolicyLabel}
        value={previewPolicy}
        track="setPreviewPolicy"
        onChoose={(policy) => setChosen({ ...chosen, previewPolicy: policy })}
      />
      <button
        className="tv-button is-small"
        type="button"
        disabled={saving}
        aria-busy={saving}
        data-track={trackOf('onSavePushPreference')}
        onClick={() => onSave({ notifyLevel, previewPolicy })}
      >
        {translate('保存本会话设置')}
      </button>
    </PanelSection>
  );
}

interface SegmentsProps {
  readonly name: string;
  readonly options: readonly string[];
  readonly labelOf: (option: string) => string;
  readonly value: string;
  readonly track: string;
  readonly onChoose: (option: string) => void;
}

function Segments({ name, options, labelOf, value, track, onChoose }: SegmentsProps) {
  const translate = useTranslate();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as segments.
    <div className="tv-segments" role="group" aria-label={name}>
      {options.map((option) => (
        <button key={option} type="button" aria-pressed={option === value} data-track={trackOf(track)} onClick={() => onChoose(option)}>
          {translate(labelOf(option))}
        </button>
      ))}
    </div>
  );
}
