import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { EndTaskSection } from './EndTaskSection.tsx';
import type { PublisherCommands } from './publisherCommands.ts';

/** Lets the publisher cancel a task of the market. What became of it stands beside the listing. */
export const MarketCancelPanel = ({ detail, publisher }: { readonly detail: TaskDetail; readonly publisher: PublisherCommands }) => (
  <EndTaskSection
    eyebrow="发布管理"
    title={detail.cancelRefunds ? '取消任务并退款' : '取消任务'}
    label="取消任务"
    text="不想做了可以取消。取消后任务从任务大厅撤下并结束，不可恢复；已托管的报酬按原支付渠道原路退回， 还没付款的托管单一并作废。已有节点完成、节点已被服务方接手，或有进行中的纠纷时不能取消。"
    isAllowed={detail.canCancelTask}
    blockedText={detail.cancelBlockHint || '当前状态不能取消任务，请刷新后重试。'}
    busy={publisher.busy}
    track="pages/TaskDetailPage.cancelMarketTask"
    onEnd={() => publisher.cancelTask(detail.cancelRefunds)}
  />
);
