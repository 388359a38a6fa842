import { Archive, Paperclip } from 'lucide-react';
import { TaskClosureHeading } from '#web/features/task-lifecycle/closureWidgets.tsx';
import { type DisputeEvidence, evidenceTypeLabel, isEvidenceAddress, isSnapshotAddress } from './disputeRecord.ts';

interface EvidenceListProps {
  readonly evidence: readonly DisputeEvidence[];
  readonly track: string;
}

/** What both sides and the service itself have brought. Nobody can change it. */
export const EvidenceList = ({ evidence, track }: EvidenceListProps) => (
  <section className="tv-panel" aria-label="证据清单">
    <TaskClosureHeading eyebrow="证据清单" title="参与方可访问的冻结材料" aside={`${evidence.length} 项附加证据`} />
    {evidence.length === 0 && <p className="tv-hint">当前没有额外上传证据；服务端仍会保留争议创建时的交付与支付事实。</p>}
    <ol className="tv-rows">
      {evidence.map(({ id, address, title, type, version }, index) => {
        const isSnapshot = isSnapshotAddress(address);
        const Icon = isSnapshot ? Archive : Paperclip;
        return (
          <li key={id || index} className="tv-row">
            <Icon className="tv-icon" aria-hidden />
            <div className="tv-row-main">
              <strong>{title || `争议证据 ${index + 1}`}</strong>
              <small>{`${evidenceTypeLabel(type)} · v${version}`}</small>
              {!isSnapshot && (
                <small className="tv-cut" title={address}>
                  {address || '服务端未返回文件地址'}
                </small>
              )}
            </div>
            <EvidenceEnd address={address} track={track} />
          </li>
        );
      })}
    </ol>
  </section>
);

/** By what a piece of evidence is known, in the order of the list. */
export const evidenceProof = ({ id, address, hash }: DisputeEvidence, index: number) => ({
  label: `证据 ${index + 1}`,
  value: [id && `#${id}`, hash, isSnapshotAddress(address) && address].filter(Boolean).join(' · '),
});

function EvidenceEnd({ address, track }: { readonly address: string; readonly track: string }) {
  if (isEvidenceAddress(address)) {
    return (
      <a className="tv-row-end" href={address} target="_blank" rel="noopener noreferrer" data-track={`${track}.a`}>
        查看
      </a>
    );
  }
  if (isSnapshotAddress(address)) return <span className="tv-tag">系统快照</span>;
  return address ? <span className="tv-tag is-error">地址不可打开</span> : null;
}
