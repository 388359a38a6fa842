import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import type { ClaimReceipt, TaskDetailNode } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { type Outcome, outcomeOf } from '#web/shared/commands/failure.ts';
import { currentUserId, newRequestId } from '#web/shared/session/sessionStore.ts';
import { verifyClaimedNodes } from './claimedNodes.ts';
import { type ClaimRecord, type ClaimTarget, claimedNodeId, claimReceiptMatches, needsAgent, storedClaim } from './claimRecord.ts';
import { asksFirst, claimErrorText } from './claimTexts.ts';

export interface ClaimState {
  /** The claim whose outcome is still open. While there is one, every confirmation carries it on. */
  readonly held?: ClaimRecord | undefined;
  readonly dialog?: ClaimDialog | undefined;
  readonly busy: boolean;
  readonly error: string;
  /** Of the claim that was confirmed last. */
  readonly receipt?: ClaimReceipt | undefined;
}

/** What the user is asked: whether to claim, and whether to claim though they have worked long enough today. */
export type ClaimDialog =
  | { readonly kind: 'confirm'; readonly target: ClaimTarget }
  | { readonly kind: 'workload'; readonly target: ClaimTarget; readonly agentId?: BusinessId | undefined; readonly message: string };

export type ClaimController = ReturnType<typeof createClaimController>;

/**
 * Claims a node or a whole task, once. All commands that must not take effect twice have this form:
 *
 * 1. The command is written down with its request id before it leaves. What cannot be written down is not sent.
 * 2. A refusal ends it. After anything else nobody knows what the service did, and the record stays.
 * 3. Only the user sends it again, under the same request id, so that the service carries it out once.
 * 4. It is done when the service's own records show it, not when it is answered.
 */
export function createClaimController(taskId: BusinessId, reload: () => Promise<void>) {
  const actor = currentUserId() ?? '';
  const stored = storedClaim(actor, taskId);
  const frame = createControllerFrame<ClaimState>({
    initial: { held: stored.read(), busy: false, error: '' },
    isCurrent: () => currentUserId() === actor,
  });
  const change = (fields: Partial<ClaimState>) => frame.update((state) => ({ ...state, ...fields }));

  /** Takes a claim as far as it gets: written down, sent, answered, found among the user's nodes. */
  const carryOut = (wanted: ClaimRecord) =>
    frame.run(async (_signal, alive) => {
      if (!alive()) return;
      // Another window may have left a claim open since this one was opened, or ended the one that the user is shown here.
      const open = stored.read() ?? frame.getState().held;
      const record = open ? { ...open, isRepeat: true } : wanted;
      if (!stored.write(record)) {
        change({ dialog: undefined, error: '无法保存领取请求，本次尚未发起领取。请允许本机存储后重试。' });
        return;
      }
      change({ held: record, busy: true, error: '' });
      let { receipt } = record;
      try {
        receipt ??= await send(taskId, record);
        if (alive()) keep({ ...record, receipt });
        if (alive()) await verifyClaimedNodes(taskId, claimedNodeId(record.target), actor, receipt, alive);
        if (alive()) await reload();
        if (alive()) {
          forget(record);
          change({ receipt, dialog: undefined });
        }
      } catch (failure) {
        // Another window may have sent it again meanwhile.
        const { isRepeat } = stored.read() ?? record;
        if (alive()) await tellOfFailure(record, failure, receipt ? 'unconfirmed' : outcomeOf(failure, 'desk', { isRepeat }));
      }
      if (alive()) change({ busy: false });
    });

  async function tellOfFailure(record: ClaimRecord, failure: unknown, outcome: Outcome) {
    const { target, agentId, workloadAck } = record;
    if (outcome === 'unconfirmed') {
      change({ dialog: undefined, error: '本次领取结果尚未核对，原请求已保留；请核对负责人记录后按原请求恢复。' });
    } else {
      forget(record);
      if (asksFirst(failure) && !workloadAck) {
        change({ dialog: { kind: 'workload', target, agentId, message: failure.message } });
        return;
      }
      change({ dialog: undefined, error: claimErrorText(failure) });
    }
    await reload();
  }

  /** Another window may have ended this claim meanwhile and begun the next one, whose record must stay. */
  const isStored = ({ requestId }: ClaimRecord) => stored.read()?.requestId === requestId;
  function keep(record: ClaimRecord) {
    if (isStored(record)) stored.write(record);
    change({ held: record });
  }
  function forget(record: ClaimRecord) {
    if (isStored(record)) stored.remove();
    change({ held: undefined });
  }

  const ask = (target: ClaimTarget) => change({ held: stored.read(), dialog: { kind: 'confirm', target }, error: '', receipt: undefined });

  return {
    ...frame,
    askForTask: (requiresAgent: boolean) => ask({ kind: 'task', requestId: newRequestId(), requiresAgent }),
    askForNode: (node: TaskDetailNode) => ask({ kind: 'node', requestId: newRequestId(), node }),
    closeDialog: () => change({ dialog: undefined }),
    async claim(target: ClaimTarget, agentId?: BusinessId) {
      if (target.kind === 'node' && !target.node.appNodeId) {
        change({ dialog: undefined, error: '节点尚未生成正式 appNodeId，不能提交领取。' });
        return;
      }
      await carryOut({ target, agentId, workloadAck: false, requestId: target.requestId });
    },
    /** The user was told of their workload and goes on: a new decision, so a new request. */
    claimAcknowledged: (target: ClaimTarget, agentId?: BusinessId) =>
      carryOut({ target, agentId, workloadAck: true, requestId: newRequestId() }),
    async resume() {
      const { held } = frame.getState();
      if (held) await carryOut(held);
    },
    /** Looks how the task stands. The open claim may have come to its end meanwhile, in another window or behind another page. */
    check() {
      const held = stored.read();
      change(held ? { held } : { held, error: '' });
      return reload();
    },
    /** The user has given back all that they had of the task: no claim is left to be confirmed, and no receipt holds. */
    giveUp() {
      const { held } = frame.getState();
      if (held) forget(held);
      change({ error: '', receipt: undefined });
    },
  };
}

async function send(taskId: BusinessId, { target, requestId, agentId, workloadAck }: ClaimRecord): Promise<ClaimReceipt> {
  const agent = needsAgent(target) ? agentId : undefined;
  const nodeId = claimedNodeId(target);
  const receipt = await (nodeId
    ? taskApi.claimNode(nodeId, requestId, agent, workloadAck)
    : taskApi.claimTask(taskId, requestId, agent, workloadAck));
  if (!claimReceiptMatches(receipt, taskId, nodeId, requestId)) throw new Error('领取回执编号或请求不一致');
  return receipt;
}
