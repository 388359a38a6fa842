import { CircleAlert, CircleCheck, Clock, Hourglass, Landmark, Send, Wallet } from 'lucide-react';
import { Link } from 'react-router';
import { closureDateTime, isSettled, settlementLabel } from '#web/features/task-lifecycle/closure.ts';
import { ClosureFrame, ClosureResponsibilities, ClosureSubject } from '#web/features/task-lifecycle/closurePage.tsx';
import {
  TaskClosureHeading,
  TaskClosureMetric,
  TaskLifecycleStrip,
  TaskWorkflowNotice,
} from '#web/features/task-lifecycle/closureWidgets.tsx';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { firstText, moneyText } from '#web/shared/format/text.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { useDesk } from '#web/shared/ui/useDesk.ts';
import { createNodeSettlement, ledgerOf, nodeSeqLabel, type SettledNode, taskStateOf, timeLimitText } from './nodeSettlement.ts';
import { type LedgerRow, refundedText } from './settlementRecords.ts';

interface NodeSettlementProps {
  readonly taskId: string;
  readonly nodeId: string;
}

const track = 'pages/TaskNodeSettlementPage';
const texts = {
  reading: { title: '正在读取节点结算', copy: '节点金额、钱包流水、佣金与里程碑均以服务端结算读模型为准。' },
  unread: '节点结算暂不可用',
  refresh: '刷新结算进度',
};

/** Where the money of a node went: from the escrow to the wallet of whoever has done the work. */
export function NodeSettlement({ taskId, nodeId }: NodeSettlementProps) {
  const desk = useDesk(() => createNodeSettlement(taskId, nodeId));
  const state = useController(desk);
  const { data, isReading, readError } = state;
  const taskPath = `/tasks/${pathPart(taskId)}`;
  return (
    <ClosureFrame state={state} back={{ to: taskPath, label: '返回任务详情' }} texts={texts} track={track} onRefresh={desk.refresh}>
      {data && (
        <>
          <Head taskId={taskId} data={data} />
          {readError && <TaskWorkflowNotice error title="结算状态刷新失败" copy={readError} />}
          <div className="tv-columns">
            <div className="tv-panels">
              <Totals data={data} />
              <Ledger rows={ledgerOf(data)} />
            </div>
            <aside className="tv-panels tv-side">
              <Progress data={data} taskPath={taskPath} isReading={isReading} onRefresh={desk.refresh} />
              <Split data={data} />
            </aside>
          </div>
        </>
      )}
    </ClosureFrame>
  );
}

const toneOf = (state: string) => {
  if (isSettled({ state })) return 'success';
  return state === 'failed' || state === 'error' ? 'danger' : 'warning';
};

const amountOf = (data: SettledNode) =>
  data.settlement.originalAmount || ledgerOf(data).find(({ nodeId }) => nodeId === data.nodeId)?.originalAmount;

const nextParties = new Map([
  ['accepted', '双方评价与归档'],
  ['pending_acceptance', '任务发布方整单确认'],
]);

function Head({ taskId, data }: { readonly taskId: string; readonly data: SettledNode }) {
  const { settlement, task, nodeId } = data;
  const { state, id } = settlement;
  const tone = toneOf(state);
  const label = settlementLabel(state);
  const title = ledgerOf(data).find((row) => row.nodeId === nodeId)?.title || `节点 ${nodeId}`;
  const isDone = isSettled(settlement);
  return (
    <>
      <ClosureSubject
        eyebrow={`任务闭环 / ${firstText(settlement.taskTitle, task.title, `任务 #${taskId}`)} · 节点 ${nodeSeqLabel(task, nodeId)}`}
        title="节点结算与资金释放"
        text="核对当前节点从托管到钱包的真实去向。用户端只读取结算结果，不能重复发起放款。"
        mark={{ text: id ? `${label} · SET-${id}` : label, tone }}
      />
      <TaskLifecycleStrip active="settlement" />
      <ClosureResponsibilities
        items={[
          { label: '当前状态', value: `${title} · ${label}`, tone },
          { label: '当前责任人', value: isDone ? '结算系统已完成' : '结算系统', tone: 'primary' },
          { label: '下一责任人', value: nextParties.get(taskStateOf(data)) ?? '下一节点负责人', tone: 'primary' },
          { label: '处理时限', value: timeLimitText(settlement.estimatedSeconds) },
          { label: '资金 / 证据', value: `${moneyText(amountOf(data))} · ${isDone ? '已释放' : '处理中'}` },
        ]}
      />
    </>
  );
}

function Totals({ data }: { readonly data: SettledNode }) {
  const { settlement, gate } = data;
  const { id, commissionAmount } = settlement;
  const total = gate?.escrowAmount || settlement.escrowTotal;
  const released = gate?.releasedAmount || settlement.releasedTotal;
  const locked = gate?.lockedAmount || settlement.pendingAmount;
  return (
    <section className="tv-panel">
      <TaskClosureHeading eyebrow="资金总览" title="本任务托管与释放" aside={id ? `结算单 SET-${id}` : '等待服务端结算单'} />
      <dl className="tv-figures closure-figures">
        <TaskClosureMetric icon={Landmark} label="托管总额" value={moneyText(total)} detail={refundedText(total, released, locked)} />
        <TaskClosureMetric
          icon={Send}
          label="本次释放"
          value={moneyText(amountOf(data))}
          detail={Number(commissionAmount) === 0 ? undefined : `含平台服务费 ${moneyText(commissionAmount)}`}
        />
        <TaskClosureMetric icon={Wallet} label="累计已释放" value={moneyText(released)} />
        <TaskClosureMetric icon={Hourglass} label="仍待释放" value={moneyText(locked)} />
      </dl>
    </section>
  );
}

const marks = { success: CircleCheck, danger: CircleAlert, warning: Clock };

function Ledger({ rows }: { readonly rows: readonly LedgerRow[] }) {
  return (
    <section className="tv-panel">
      <TaskClosureHeading eyebrow="节点级资金账本" title="结算、钱包与证据回执" aside="以服务端最终对账结果为准" />
      {rows.length === 0 && <p className="tv-hint">服务端暂未返回节点级结算账本。</p>}
      <ol className="tv-rows">
        {rows.map(({ nodeId, title, state, settlementNo, releaseLedgerId, originalAmount }, index) => {
          const key = nodeId || String(index + 1);
          const tone = toneOf(state);
          const Mark = marks[tone];
          const label = settlementLabel(state);
          return (
            <li key={key} className="tv-row">
              <Mark className={`tv-icon closure-mark ${tagLooks[tone]}`} aria-hidden />
              <div className="tv-row-main">
                <strong>{`节点 ${index + 1} · ${title || `节点 #${key}`}`}</strong>
                <small>
                  {settlementNo ? `结算 ${settlementNo}` : '尚未生成结算单'} · {releaseLedgerId ? `钱包流水 #${releaseLedgerId}` : label}
                </small>
              </div>
              <span className="tv-row-end">
                <SettlementTag state={state} />
                <span className="tv-money">{moneyText(originalAmount)}</span>
              </span>
            </li>
          );
        })}
      </ol>
    </section>
  );
}

const tagLooks = { success: 'is-success', danger: 'is-error', warning: '' };

const SettlementTag = ({ state }: { readonly state: string }) => (
  <span className={`tv-tag ${tagLooks[toneOf(state)]}`}>{settlementLabel(state)}</span>
);

function Split({ data: { settlement, gate } }: { readonly data: SettledNode }) {
  const entry = (name: string, id: string) => `${name} ${id ? `#${id}` : '待回读'}`;
  const facts = [
    ['服务者到账', moneyText(settlement.providerAmount), entry('钱包收入流水', settlement.releaseLedgerId)],
    ['平台服务费', moneyText(settlement.commissionAmount), entry('佣金流水', settlement.commissionLedgerId)],
    ['对账差额', moneyText(gate?.difference || settlement.difference, '待回读'), '只有差额为 0 才视为结算闭环'],
  ] as const;
  return (
    <section className="tv-panel">
      <TaskClosureHeading eyebrow="本次资金拆分" title="真实到账去向" />
      <dl className="tv-facts">
        {facts.map(([label, amount, note]) => (
          <div key={label} className="is-wide">
            <dt>{label}</dt>
            <dd className="tv-money">{amount}</dd>
            <dd>
              <small className="tv-muted">{note}</small>
            </dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

interface ProgressProps {
  readonly data: SettledNode;
  readonly taskPath: string;
  readonly isReading: boolean;
  readonly onRefresh: () => unknown;
}

function Progress({ data, taskPath, isReading, onRefresh }: ProgressProps) {
  const { settlement } = data;
  const { state, id, completedAt, explanation } = settlement;
  const isDone = isSettled(settlement);
  return (
    <section className="tv-panel">
      <TaskClosureHeading eyebrow="资金处理进度" title={settlementLabel(state)} />
      <p className="tv-hint">
        {isDone
          ? '当前节点的钱包、佣金与里程碑已完成对账；整单确认不会再次放款。'
          : explanation || '结算系统正在核对钱包、佣金和托管里程碑。'}
      </p>
      <Facts
        look="is-rows"
        items={[
          { label: '状态', value: settlementLabel(state || 'pending') },
          { label: '结算单', value: id ? `SET-${id}` : '待生成' },
          { label: '完成时间', value: isDone ? closureDateTime(completedAt, '结算回执已完成') : '尚未完成' },
        ]}
      />
      {isDone && taskStateOf(data) === 'pending_acceptance' ? (
        <Link className="tv-button is-primary" to={`${taskPath}/final-confirmation`} data-track={`${track}.Link`}>
          进入整单最终确认
        </Link>
      ) : (
        <button className="tv-button is-primary" type="button" aria-busy={isReading} data-track={`${track}.load.3`} onClick={onRefresh}>
          {isReading ? '正在读取' : '查看资金处理进度'}
        </button>
      )}
    </section>
  );
}
