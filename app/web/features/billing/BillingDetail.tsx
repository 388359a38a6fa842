import type { ReactNode } from 'react';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { type Fact, Facts } from '#web/shared/ui/Facts.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { billingLabel } from './billingLabels.ts';
import { code } from './billingParts.tsx';

interface BillingDetailProps {
  readonly title: string;
  readonly record: { readonly id: string; readonly status: string; readonly createdAt: string };
  readonly facts: readonly Fact[];
  readonly className?: string;
  readonly onClose: () => void;
  readonly children?: ReactNode;
}

/** All that is known of a job or an order. */
export const BillingDetail = ({ title, record, facts, className, onClose, children }: BillingDetailProps) => (
  <ModalDialog open label={title} className={className} onCancel={onClose}>
    <DialogHead title={title} closeLabel="关闭计费明细" track={`${code}.setDetail.3`} onClose={onClose} />
    <div className="tv-dialog-body">
      <Facts
        items={[{ label: '状态', value: billingLabel(record.status) }, { label: '时间', value: timeText(record.createdAt) }, ...facts]}
      />
      {children}
      <ProofDetails items={[{ label: '记录编号', value: record.id }]} track={`${code}.proof`} />
    </div>
  </ModalDialog>
);
