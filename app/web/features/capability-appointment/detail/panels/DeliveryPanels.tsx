import { FileText, Link as LinkIcon, StickyNote } from 'lucide-react';
import type { Appointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { type EvidenceEntry, readDeliveryEvidence } from '#web/features/capability-appointment/detail/deliveryEvidence.ts';
import {
  ActionButton,
  ActionForm,
  type DetailPartProps,
  InputText,
  track,
} from '#web/features/capability-appointment/detail/detailParts.tsx';
import { PanelHead } from '#web/shared/ui/PanelHead.tsx';

/** What the provider has handed in, for both sides. */
export function DeliveryVersion({ delivery }: Pick<Appointment, 'delivery'>) {
  if (!delivery) return null;
  const { version, note, evidence, createTime } = delivery;
  const { entries, versionNote, unparsed } = readDeliveryEvidence(evidence);
  return (
    <section className="tv-panel" aria-label="交付版本">
      <PanelHead eyebrow="不可变交付版本" title={`服务者交付 V${version}`} aside={createTime || '提交时间待回读'} />
      <div className="tv-prose">
        <h4>交付说明</h4>
        <p>{note || '服务端未返回交付说明。'}</p>
        {versionNote && <p className="tv-muted">{`版本说明：${versionNote}`}</p>}
      </div>
      <div>
        <h4 className="tv-label">交付证据与附件</h4>
        <ul className="tv-rows">
          {entries.map((entry) => (
            <EvidenceRow key={entry.key} entry={entry} />
          ))}
          {unparsed && <EvidenceRow entry={{ key: '', kind: 'note', label: '服务端留存的原始证据', text: unparsed }} />}
        </ul>
        {entries.length === 0 && !unparsed && <p className="tv-hint">本版本没有独立附件，验收以交付说明和双方约定为准。</p>}
      </div>
    </section>
  );
}

const icons = { file: FileText, link: LinkIcon, note: StickyNote };

function EvidenceRow({ entry: { kind, label, text, url } }: { readonly entry: EvidenceEntry }) {
  const Icon = icons[kind];
  return (
    <li className="tv-row">
      <Icon className="tv-icon" aria-hidden />
      <div className="tv-row-main">
        <strong>{label}</strong>
        <small className="tv-lines">{[text, url].filter(Boolean).join(' · ')}</small>
      </div>
      {url && (
        <a className="tv-row-end" href={url} target="_blank" rel="noopener noreferrer" data-track={`${track}.a`}>
          {kind === 'file' ? '查看附件' : '打开链接'}
        </a>
      )}
    </li>
  );
}

/** Where the provider hands in a delivery, or the next version of it. */
export function DeliveryForm({ view }: DetailPartProps) {
  const { state, deliveryVersion, supplementRequest } = view.appointment;
  const isSupplement = state === 'supplement_requested';
  return (
    <ActionForm view={view} action="deliver">
      <PanelHead
        eyebrow="服务者交付"
        title={isSupplement ? `提交补充版本 V${deliveryVersion + 1}` : '提交首版交付'}
        aside="提交后生成新版本"
      />
      {isSupplement && (
        <div className="tv-well">
          <strong className="tv-label">需求方补充要求</strong>
          <p className="tv-lines">{supplementRequest || '请按双方沟通补充成果和证据。'}</p>
        </div>
      )}
      <InputText
        view={view}
        name="deliveryNote"
        required
        label="交付说明"
        longest={2_000}
        rows={5}
        placeholder="说明完成范围、核心成果、使用方式和验收关注点。"
      />
      <InputText
        view={view}
        name="versionNote"
        label="版本说明（可选）"
        longest={1_000}
        placeholder={isSupplement ? '说明本版本针对补充要求新增或修正了什么。' : '说明首版范围和关键注意事项。'}
      />
      <InputText
        view={view}
        name="attachments"
        label="附件或验证地址（每行一个）"
        longest={100_000}
        placeholder={'https://files.example.com/report.pdf\nhttps://demo.example.com'}
      />
      <InputText
        view={view}
        name="verification"
        label="验证说明（可选）"
        longest={2_000}
        placeholder="写明验证方法、结果和需求方复核步骤。"
      />
      <div className="tv-formfoot">
        <p className="tv-hint">服务端会锁定当前交付版本，需求方只能验收最新版本。</p>
        <div className="tv-buttons">
          <ActionButton view={view} action="propose_reschedule">
            协商改期
          </ActionButton>
          <ActionButton view={view} action="deliver" isSubmit look="is-primary" disabled={!view.inputs.deliveryNote.trim()}>
            {isSupplement ? '提交补充版本' : '提交交付'}
          </ActionButton>
        </div>
      </div>
    </ActionForm>
  );
}
