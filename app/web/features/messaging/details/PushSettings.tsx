import { useState } from 'react';
import { notifyLevelLabel, notifyLevels, previewPolicies, previewPolicyLabel } from '#web/features/messaging/imLabels.ts';
import { type PushPreference, toPushPreference } from '#web/features/messaging/imRecords.ts';
import { type Edits, isEqual, rebaseEdits } from '#web/shared/commands/mergeEdits.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { PanelSection, trackOf } from './PanelSection.tsx';

interface PushSettingsProps {
  readonly saved: PushPreference | undefined;
  readonly saving: boolean;
  readonly onSave: (edits: Edits<PushPreference>) => void;
}

/** When this conversation may disturb, and with what. */
export function PushSettings({ saved, saving, onSave }: PushSettingsProps) {
  const translate = useTranslate();
  const newest = saved ?? toPushPreference({});
  const [chosen, setChosen] = useState<Edits<PushPreference>>();
  const { before, typed } = rebaseEdits(chosen ?? { before: newest, typed: newest }, newest);
  // Once it is saved, what is chosen elsewhere counts again.
  if (chosen && isEqual(typed, newest)) setChosen(undefined);
  const choose = (fields: Partial<PushPreference>) => setChosen({ before, typed: { ...typed, ...fields } });
  return (
    <PanelSection heading={translate('消息推送')}>
      <p className="tv-hint">{translate('覆盖全局设置；消息免打扰仍优先。完全隐藏时不显示发送者和正文。')}</p>
      <Segments
        name={translate('消息推送')}
        options={notifyLevels}
        labelOf={notifyLevelLabel}
        value={typed.notifyLevel}
        track="setNotifyLevel"
        onChoose={(notifyLevel) => choose({ notifyLevel })}
      />
      <h4 className="tv-label">{translate('消息预览')}</h4>
      <Segments
        name={translate('消息预览')}
        options={previewPolicies}
        labelOf={previewPolicyLabel}
        value={typed.previewPolicy}
        track="setPreviewPolicy"
        onChoose={(previewPolicy) => choose({ previewPolicy })}
      />
      <button
        className="tv-button is-small"
        type="button"
        disabled={saving}
        aria-busy={saving}
        data-track={trackOf('onSavePushPreference')}
        onClick={() => onSave({ before, typed })}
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
