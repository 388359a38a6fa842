import { useEffect, useState } from 'react';
import { createFileSaver, FileRow } from '#web/features/service-orders/FileRow.tsx';
import { serviceOrderCaseApi } from '#web/features/service-orders/serviceOrderApi.ts';
import { downloadCaseEvidenceFile } from '#web/features/service-orders/serviceOrderFiles.ts';
import type { ServiceCase, ServiceCaseEvidence } from '#web/features/service-orders/serviceOrderRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';

const track = 'features/catalog/ServiceCaseEvidencePanel';
const fileTexts = { save: '下载冻结文件', saving: '正在校验下载…', failed: '证据下载失败' };

interface CaseEvidencePanelProps {
  readonly orderId: BusinessId;
  readonly ofCase: ServiceCase;
  readonly onClose: () => void;
}

/** What was frozen when a case was opened. Its files are saved only when they are still the same to the byte. */
export function ServiceCaseEvidencePanel({ orderId, ofCase, onClose }: CaseEvidencePanelProps) {
  const [saver] = useState(createFileSaver);
  const saving = useController(saver);
  const { data, isReading, error, refresh } = useLatestRead(
    (signal) => serviceOrderCaseApi.evidence(orderId, ofCase, signal),
    [orderId, ofCase.id, ofCase.status],
    { fallback: '冻结证据读取失败' },
  );
  useEffect(() => saver.stop, [saver]);
  const readAgain = () => {
    saver.stop();
    refresh();
  };
  return (
    <section className="tv-well tv-stack" aria-label="案件冻结证据">
      <header className="tv-panel-head">
        <h3>案件冻结证据</h3>
        <div className="tv-buttons">
          <CommandButton
            look="is-link is-small"
            text="重新读取证据"
            disabled={isReading || saving.running !== ''}
            track={`${track}.refresh`}
            onPress={readAgain}
          />
          <CommandButton look="is-link is-small" text="关闭证据" track={`${track}.close`} onPress={onClose} />
        </div>
        <small>{ofCase.status === 'withdrawn' ? '已撤回的历史记录' : '申请登记时的证据'}</small>
      </header>
      {isReading && <LoadingSkeleton variant="rows" count={1} text="正在读取冻结证据…" />}
      <Notice tone="error" text={error || saving.error} />
      {data && data.deliveryVersion === 0 && <p>此退款申请登记时尚无正式交付，未绑定文件证据。</p>}
      {data && data.deliveryVersion > 0 && (
        <>
          <p className="tv-hint">{`绑定第 ${data.deliveryVersion} 版交付`}</p>
          <p className="tv-lines">{data.summary || '该版本未记录交付摘要'}</p>
          <FrozenFiles orderId={orderId} evidence={data} saver={saver} />
        </>
      )}
    </section>
  );
}

interface FrozenFilesProps {
  readonly orderId: BusinessId;
  readonly evidence: ServiceCaseEvidence;
  readonly saver: ReturnType<typeof createFileSaver>;
}

const FrozenFiles = ({ orderId, evidence: { caseId, files }, saver }: FrozenFilesProps) =>
  files.length === 0 ? (
    <p className="tv-muted">该正式交付版本未包含文件。</p>
  ) : (
    <ul className="tv-rows">
      {files.map((file) => (
        <FileRow
          key={file.index}
          saver={saver}
          name={file.name}
          detail={`${file.byteSize} 字节`}
          texts={fileTexts}
          track={`${track}.download`}
          load={(signal) => downloadCaseEvidenceFile(orderId, caseId, file, signal)}
        />
      ))}
    </ul>
  );
