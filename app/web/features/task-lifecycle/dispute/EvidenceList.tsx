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
      {evidence.map(({ id, address, title, type, version, hash }, index) => {
        const isSnapshot = isSnapshotAddress(address);
        const Icon = isSnapshot ? Archive : Paperclip;
        const addressText = address || '服务端未返回文件地址';
        return (
          <li key={id || index} className="tv-row">
            <Icon className="tv-icon" aria-hidden />
            <div className="tv-row-main">
              <strong>{title || `争议证据 ${index + 1}`}</strong>
              <small>{`${evidenceTypeLabel(type)} · v${version}${hash && ` · ${hash.slice(0, 12)}…`}`}</small>
              <small className="tv-cut" title={address}>
                {isSnapshot ? `内部证据标识：${address}` : addressText}
              </small>
            </div>
            <EvidenceEnd address={address} track={track} />
          </li>
        );
      })}
    </ol>
  </section>
);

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
