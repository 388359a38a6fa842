import type { TaskDetailNode } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { type NodeWithdrawal, nodeWithdrawApi, refundChannelLabel, refundStateLabel } from './nodeWithdrawals.ts';

interface NodeWithdrawalListProps {
  readonly taskId: BusinessId;
  readonly nodes: readonly TaskDetailNode[];
}

/** Lists the nodes that the publisher took back, and their refunds. */
export const NodeWithdrawalList = (props: NodeWithdrawalListProps) =>
  props.nodes.some(({ withdrawn }) => withdrawn) ? <Withdrawals {...props} /> : null;

function Withdrawals({ taskId, nodes }: NodeWithdrawalListProps) {
  const translate = useTranslate();
  // The page hands over other nodes whenever it was read again.
  const {
    data = [],
    isReading,
    error,
  } = useLatestRead((signal) => nodeWithdrawApi.getWithdrawals(taskId, signal), [taskId, nodes], {
    fallback: '撤回记录读取失败',
    keepOld: true,
  });
  return (
    <Panel title="撤回记录" heading="h3" aria-label={translate('节点撤回记录')}>
      <Notice tone="error" text={error && `撤回记录读取失败：${error}`} />
      {!error && data.length === 0 && (
        <p className="tv-hint">{translate(isReading ? '正在读取撤回记录…' : '服务端暂未返回撤回记录，请稍后刷新。')}</p>
      )}
      {!error && data.length > 0 && (
        <div className="tv-rows">
          {data.map((withdrawal, index) => (
            <WithdrawalRow key={withdrawal.withdrawalId || withdrawal.nodeId || index} withdrawal={withdrawal} position={index + 1} />
          ))}
        </div>
      )}
    </Panel>
  );
}

function WithdrawalRow({ withdrawal, position }: { readonly withdrawal: NodeWithdrawal; readonly position: number }) {
  const translate = useTranslate();
  const { nodeId, nodeTitle, refundAmount, refundChannel, createTime, refundedTime } = withdrawal;
  const { label, tone } = refundStateLabel(withdrawal);
  return (
    <div className="tv-row">
      <div className="tv-row-main">
        <strong>{nodeTitle || `节点 ${nodeId || position}`}</strong>
        <small>
          {moneyText(refundAmount)} · {translate(refundChannelLabel(refundChannel))}
          <br />
          {`撤回于 ${timeText(createTime, '时间未返回')}${refundedTime && ` · 退款完成于 ${timeText(refundedTime)}`}`}
        </small>
      </div>
      <span className={`tv-tag is-${tone}`}>{translate(label)}</span>
    </div>
  );
}
