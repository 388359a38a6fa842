import { useState } from 'react';
import { Link } from 'react-router';
import { createOwnCommand } from '#web/features/task-lifecycle/publisher/ownCommand.ts';
import type { TaskDetailNode } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import {
  type NodeWithdrawReceipt,
  readWithdrawRefund,
  withdrawCommandSpec,
  withdrawConfirmText,
  withdrawErrorText,
  withdrawResultText,
} from './nodeWithdrawals.ts';

interface NodeWithdrawActionProps {
  readonly taskId: BusinessId;
  readonly node: TaskDetailNode;
  /** `taskClosed` is `cancelled` when the last node took the task with it. */
  readonly onChanged: (receipt?: NodeWithdrawReceipt) => void;
}

/** Lets the publisher take back a node that nobody has claimed. */
export function NodeWithdrawAction({ taskId, node, onChanged }: NodeWithdrawActionProps) {
  const translate = useTranslate();
  const { appNodeId, ownerWithdrawable, withdrawRefundAmount } = node;
  const [withdrawal] = useState(() => createNodeWithdrawal(taskId, node));
  const { receipt, busy, error } = useController(withdrawal);
  const isWithdrawn = node.withdrawn || receipt !== undefined;
  const mayWithdraw = ownerWithdrawable && appNodeId !== '' && !isWithdrawn;
  if (!mayWithdraw && !isWithdrawn && !error) return null;

  const withdraw = () =>
    withdrawal.perform(
      {
        seen: withdrawRefundAmount,
        read: () => readWithdrawRefund(taskId, appNodeId),
        question: withdrawConfirmText,
        act: () => '撤回并退款',
      },
      onChanged,
    );

  return (
    <div className="tv-stack">
      {mayWithdraw && (
        <div className="tv-buttons">
          <span className="tv-hint">{`这个节点一直无人领取，可以撤回并原路退回托管的 ${moneyText(withdrawRefundAmount, '报酬')}。`}</span>
          <CommandButton
            look="is-danger is-small"
            text="撤回并退款"
            subject={node.title}
            busyText="处理中…"
            isBusy={busy}
            track="features/catalog/NodeWithdrawAction.withdraw"
            onPress={withdraw}
          />
        </div>
      )}
      {isWithdrawn && !receipt && (
        <p className="tv-hint">
          <span className="tv-tag">{translate('已撤回')}</span>{' '}
          {withdrawRefundAmount
            ? `托管的 ${moneyText(withdrawRefundAmount)} 按原支付渠道退回，退款进度见下方撤回记录。`
            : translate('该节点的托管款按原支付渠道退回，退款进度见下方撤回记录。')}
        </p>
      )}
      {receipt && (
        <FocusedNotice tone="success" text={withdrawResultText(receipt, withdrawRefundAmount)}>
          {receipt.taskClosed === 'cancelled' && (
            <Link className="tv-button is-small" to="/tasks" data-track="features/catalog/NodeWithdrawAction.Link">
              {translate('回到任务列表')}
            </Link>
          )}
        </FocusedNotice>
      )}
      <Notice tone="error" text={error} />
    </div>
  );
}

function createNodeWithdrawal(taskId: BusinessId, { appNodeId, title, withdrawRefundAmount }: TaskDetailNode) {
  return createOwnCommand(taskId, withdrawCommandSpec(taskId, appNodeId), {
    about: title,
    done: (receipt) => withdrawResultText(receipt, withdrawRefundAmount),
    undone: withdrawErrorText,
  });
}
