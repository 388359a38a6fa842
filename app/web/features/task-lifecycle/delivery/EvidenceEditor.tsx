import { Plus, Trash2 } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { focusAddedRow } from '#web/shared/ui/focusWhenIdle.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { type EvidenceItem, evidenceTypes, longest, mostEvidence } from './nodeDeliveryDraft.ts';

interface EvidenceEditorProps {
  readonly items: readonly EvidenceItem[];
  /** The words about the check count as a row. */
  readonly hasCheckNote: boolean;
  readonly locked: boolean;
  readonly onChange: (items: readonly EvidenceItem[]) => void;
}

const track = 'features/task-lifecycle/TaskNodeDelivery';

/** Rows of evidence, each with its title and its result. */
export function EvidenceEditor({ items, hasCheckNote, locked, onChange }: EvidenceEditorProps) {
  const translate = useTranslate();
  const change = (at: number, fields: Partial<EvidenceItem>) =>
    onChange(items.map((item, place) => (place === at ? { ...item, ...fields } : item)));
  const faultOf = (text: string, other: string) =>
    !text.trim() && other.trim() ? { 'aria-invalid': true, title: translate('每条证据必须同时填写标题和结果') } : {};
  return (
    <Panel
      title="逐项验收证据"
      heading="h3"
      text="每条同时填写标题和结果，最多12条（包含上方核验说明）。"
      aria-label={translate('逐项验收证据')}
    >
      {items.length > 0 && (
        <div className="tv-rows tv-checks">
          {items.map(({ id, type, label, value }, at) => (
            <div key={id ?? at}>
              <select
                className="tv-select tv-input"
                aria-label={`${translate('证据类型')} ${at + 1}`}
                disabled={locked}
                value={type}
                data-track={`${track}.select`}
                onChange={({ target }) => change(at, { type: target.value === 'note' ? 'note' : 'check' })}
              >
                {Object.entries(evidenceTypes).map(([name, text]) => (
                  <option key={name} value={name}>
                    {translate(text)}
                  </option>
                ))}
              </select>
              <input
                className="tv-input"
                aria-label={`${translate('证据标题')} ${at + 1}`}
                {...faultOf(label, value)}
                placeholder={translate('标题')}
                maxLength={longest.label}
                disabled={locked}
                value={label}
                data-track={`${track}.input.2`}
                onChange={({ target }) => change(at, { label: target.value })}
              />
              <input
                className="tv-input"
                aria-label={`${translate('证据结果')} ${at + 1}`}
                {...faultOf(value, label)}
                placeholder={translate('结果')}
                maxLength={longest.value}
                disabled={locked}
                value={value}
                data-track={`${track}.input.3`}
                onChange={({ target }) => change(at, { value: target.value })}
              />
              <button
                className="tv-button is-quiet is-icon"
                type="button"
                aria-label={`${translate('删除证据')} ${at + 1}`}
                title={translate('删除')}
                disabled={locked}
                data-track={`${track}.edit.2`}
                onClick={() => onChange(items.toSpliced(at, 1))}
              >
                <Trash2 className="tv-icon" aria-hidden />
              </button>
            </div>
          ))}
        </div>
      )}
      <div className="tv-buttons">
        <button
          className="tv-button is-small"
          type="button"
          disabled={locked || items.length >= mostEvidence - (hasCheckNote ? 1 : 0)}
          data-track={`${track}.edit`}
          onClick={({ currentTarget }) => {
            onChange([...items, { id: `evidence-${Date.now()}`, type: 'check', label: '', value: '' }]);
            focusAddedRow(currentTarget);
          }}
        >
          <Plus className="tv-icon is-small" aria-hidden />
          {translate('新增证据')}
        </button>
      </div>
    </Panel>
  );
}
