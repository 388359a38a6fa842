import { isFinalConfirmable, isOwnTask } from '#web/features/task-lifecycle/closure.ts';
import { readTaskDetail } from '#web/features/task-lifecycle/readTaskDetail.ts';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import { readReceipt } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { type TextRule, textByRules } from '#web/shared/format/textByRules.ts';
import { type AcceptanceReceipt, type FinalConfirmation, toAcceptanceReceipt, toFinalConfirmation } from './settlementRecords.ts';

export type ConfirmedTask = Awaited<ReturnType<typeof readConfirmedTask>>;

/** The publisher confirms the whole task once all its nodes are paid. That moves no money. */
export function createFinalConfirmationController(taskId: BusinessId) {
  const controller = createRecordController({
    read: (signal) => readConfirmedTask(taskId, signal),
    fallback: '整单确认请求失败',
    explain: (message) => textByRules(message, refusals),
  });
  return {
    ...controller,
    async confirm(): Promise<AcceptanceReceipt | undefined> {
      const { data } = controller.getState();
      if (!data || !mayConfirm(data)) return undefined;
      const body = { action: 'accept' };
      return controller.perform({
        name: 'accept',
        content: body,
        send: (requestId) => taskApi.acceptTask(taskId, body, requestId).then(readReceipt(toAcceptanceReceipt, ({ id }) => id)),
        find: async () => ((await readConfirmedTask(taskId)).state === 'accepted' ? toAcceptanceReceipt({}) : undefined),
        done: ({ isReplay }) => (isReplay ? replayText : doneText),
        refused: '整单确认请求失败',
        unconfirmed: (reason) => `${reason} 结果未确认；再次确认不会重复执行。`,
      });
    },
  };
}

const replayText = '服务端已回放同一整单确认回执；没有重复创建资金动作。';
const doneText = '整单已确认完成，双方评价入口已开放；本操作资金变化为 ¥0。';

const refusals: readonly TextRule[] = [
  [['节点'], '节点闭环门禁未通过：'],
  [['结算', '资金', '对账', '流水'], '资金闭环门禁未通过：'],
  [['争议', '纠纷', '退款', '冻结'], '争议退款门禁未通过：'],
  [['无权', '发布方'], '发布方身份门禁未通过：'],
];

async function readConfirmedTask(taskId: BusinessId, signal?: AbortSignal) {
  if (!taskId) throw new Error('任务 ID 缺失，无法读取整单确认门禁。');
  const [task, row] = await Promise.all([readTaskDetail(taskId, { signal }), taskApi.getTaskFinalConfirmation(taskId, { signal })]);
  const gate = toFinalConfirmation(row);
  return {
    title: gate.taskTitle || task.title,
    state: gate.workflowState || task.taskWorkflowState || task.workflowState,
    gate,
    isConfirmable: isFinalConfirmable(row),
    isPublisher: isOwnTask(task),
  };
}

export const mayConfirm = ({ isConfirmable, isPublisher, state }: ConfirmedTask): boolean =>
  isConfirmable && isPublisher && state === 'pending_acceptance';

type Blocker = FinalConfirmation['blockers'][number];

/** What has to hold before a task can be confirmed: the service's own checks, else what its counts say. */
export function finalConfirmationBlockers(gate: FinalConfirmation, isAccepted: boolean): readonly Blocker[] {
  const { blockers, total, completed, settled, disputes, refunds, difference } = gate;
  if (blockers.length > 0) return isAccepted ? blockers.map(afterConfirmation) : blockers;
  const isComplete = total > 0 && completed === total;
  const isBalanced = total > 0 && settled === total && Number(difference) === 0;
  const isQuiet = disputes === 0 && refunds === 0;
  return [
    { code: 'node_terminal', label: '节点终态', passed: isComplete, message: `${completed} / ${total} 已完成` },
    {
      code: 'settlement_ledger',
      label: '资金账本',
      passed: isBalanced,
      message: `${settled} / ${total} 已结算 · 对账差额 ${moneyText(difference, '待回读')}`,
    },
    {
      code: 'dispute_refund',
      label: '纠纷与退款',
      passed: isQuiet,
      message: isQuiet ? '无活动纠纷、退款或冻结' : `${disputes} 个争议 · ${refunds} 个退款待处理`,
    },
    { code: 'evidence_archive', label: '证据与归档', passed: isComplete, message: '节点交付、验收和结算凭证均需可回读' },
  ];
}

/** The task has left the state in which it could be confirmed, because it was. */
const afterConfirmation = (blocker: Blocker): Blocker =>
  blocker.code.toUpperCase() === 'TASK_STATE' ? { ...blocker, passed: true, message: '任务已完成整单确认' } : blocker;
