import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createSharedRead } from '#web/shared/async/sharedRead.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { createRequestKeys, payloadSignature } from '#web/shared/commands/requestKeys.ts';
import { connectorStoreFor } from '#web/shared/connector/connectorStore.ts';
import { cancelLocalRun } from '#web/shared/connector/localRuns.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { onAccountChange } from '#web/shared/session/accountWatch.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { prepareRun } from './prepareRun.ts';
import { privateRunApi } from './privateRunApi.ts';
import { buildPrivateRunRequest, type PrivateInstruction, type PrivateRunRequest } from './privateRunRequest.ts';
import type { PrivateRun } from './privateRuns.ts';
import { takeOverRuns, unrecordedRun, workOnRun } from './runJournal.ts';
import { type FinishedRun, isRefusal, recordRun } from './runRecording.ts';
import { type RunEnd, startRun } from './startRun.ts';

/** The private runs of one conversation. */
export interface ConversationRuns {
  /** As the service has them. */
  readonly recorded: readonly PrivateRun[];
  /** Those of this window that the service does not know yet. */
  readonly live: readonly PrivateRun[];
  /** Why they could not be read. */
  readonly error: string;
}

interface RunsState {
  readonly conversations: ReadonlyMap<BusinessId, ConversationRuns>;
  /** What the user waits for before a run can start. */
  readonly stage: string;
}

export type PrivateRunStore = ReturnType<typeof createStore>;

const stores = new Map<BusinessId, PrivateRunStore>();

/** A user's private runs. They go on while the user is in other conversations or on other pages, and end with the sign-in. */
export function privateRunsOf(userId: BusinessId): PrivateRunStore {
  const store = stores.get(userId) ?? createStore(userId);
  stores.set(userId, store);
  return store;
}

export const noRuns: ConversationRuns = { recorded: [], live: [], error: '' };
const nothing: RunsState = { conversations: new Map(), stage: '' };

const changedText = '会话或登录状态已变化，已停止自动连接，请重新发送';
const interrupted: RunEnd = { status: 'failed', reply: '本机执行连接意外中断，请重试。', errorCode: 'STREAM_INTERRUPTED' };

function createStore(userId: BusinessId) {
  const { getState, subscribe, update, set } = createControllerFrame({ initial: nothing, isCurrent: () => true });
  const requestKeys = createRequestKeys();
  const reads = new Map<BusinessId, () => Promise<void>>();
  const running = new Map<string, { readonly agentId: BusinessId; readonly call: AbortController }>();
  const signedOut = new Set<BusinessId>();
  const noteFault = (agentId: BusinessId, code: unknown) => code === 'AUTH_REQUIRED' && signedOut.add(agentId);
  /** The call that has yet to start a run. */
  let sending: AbortController | undefined;
  let signIn = new AbortController();

  onAccountChange(() => {
    signIn.abort(new Error(changedText));
    signIn = new AbortController();
    update(() => nothing);
  });
  const assertSignedIn = (text: string) => {
    if (!userId || currentUserId() !== userId) throw new Error(text);
  };

  const runsIn = (id: BusinessId) => getState().conversations.get(id) ?? noRuns;
  const setRuns = (id: BusinessId, runs: ConversationRuns) =>
    update((state) => ({ ...state, conversations: new Map(state.conversations).set(id, runs) }));
  const setStage = (stage: string) => set({ stage });

  function show(run: PrivateRun): void {
    const runs = runsIn(run.conversationId);
    const isShown = runs.live.some(({ id }) => id === run.id);
    setRuns(run.conversationId, { ...runs, live: isShown ? runs.live.map((one) => (one.id === run.id ? run : one)) : [...runs.live, run] });
  }

  async function read(id: BusinessId): Promise<void> {
    const { signal } = signIn;
    let now: ConversationRuns;
    try {
      const recorded = await privateRunApi.getRuns(id);
      const traceIds = recorded.map(({ traceId }) => traceId);
      now = { recorded, live: runsIn(id).live.filter(({ traceId }) => !traceIds.includes(traceId)), error: '' };
    } catch (failure) {
      now = { ...runsIn(id), error: failureText(failure, '读取智能体消息失败') };
    }
    // What says nothing new stays the same object: the page draws with it.
    if (!signal.aborted && payloadSignature(now) !== payloadSignature(runsIn(id))) setRuns(id, now);
  }

  function load(id: BusinessId): Promise<void> {
    const sharedRead = reads.get(id) ?? createSharedRead(() => read(id));
    reads.set(id, sharedRead);
    return sharedRead();
  }

  async function record(run: FinishedRun): Promise<void> {
    const { signal } = signIn;
    const entry = unrecordedRun(userId, run.record.requestId);
    entry.write(run);
    try {
      await recordRun(userId, run, { signal });
      entry.remove();
    } catch (failure) {
      // The sign-in has ended. The run waits in the journal for its user to come back, or has left it because they signed out
      // (`runsOfLeavers.ts`).
      if (signal.aborted) return;
      if (isRefusal(failure)) entry.remove();
      showToast(`同步智能体的结果时出错：${failureText(failure, '同步交付文件失败')}`, 'error');
      const row = runsIn(run.record.conversationId).live.find(({ liveRunId }) => liveRunId === run.record.requestId);
      if (row) show({ ...row, stageText: '尚未同步，暂不能转发' });
    }
    await load(run.record.conversationId);
  }

  const endSending = () => {
    sending = undefined;
    setStage('');
  };

  return {
    getState,
    subscribe,
    load,

    /** Goes on with what earlier windows could not tell the service. */
    takeOver: () => takeOverRuns(userId, record),

    /** Resolves when the run has started. It then goes on by itself until the service has it. */
    async send(conversationId: BusinessId, wanted: PrivateInstruction): Promise<void> {
      if (sending) throw new Error('正在连接或启动，请稍候');
      assertSignedIn('登录状态无效，请重新登录后再调用智能体');
      const request = buildPrivateRunRequest(conversationId, wanted);
      // One id until the run has started: whatever got through of a failed start, it is the same run.
      const runId = requestKeys.keyFor(payloadSignature(request), conversationId);
      const account = signIn.signal;
      const call = new AbortController();
      const signal = AbortSignal.any([call.signal, account]);
      sending = call;
      try {
        const stage = (text: string) => sending === call && setStage(text);
        const prepared = await prepareRun(conversationId, wanted, { userId, signal, stage, signedOut });
        let run = newRun(runId, request, prepared.agentConfig.displayName);
        const { ended } = await startRun({ ...prepared, runId, traceId: run.traceId }, signal, (progress) => {
          run = { ...run, ...progress };
          if (!account.aborted) show(run);
        }).catch((failure) => {
          noteFault(run.agentId, failure.code);
          throw failure;
        });
        requestKeys.drop(conversationId);
        running.set(runId, { agentId: run.agentId, call });

        void workOnRun(runId, async () => {
          // What the service hears if the window closes now.
          unrecordedRun(userId, runId).write(toFinishedRun(request, run, interrupted));
          const end = await ended;
          running.delete(runId);
          noteFault(run.agentId, end.errorCode);
          if (account.aborted) return;
          const finished = toFinishedRun(request, run, end);
          const { status, reply, traceId, errorCode = '' } = finished.record;
          show({ ...run, status, reply, traceId, errorCode, stageText: '' });
          await record(finished);
        });
      } finally {
        if (sending === call) endSending();
      }
    },

    /** Gives up on a run that has not started yet. */
    stopSending(): void {
      if (!sending) return;
      sending.abort(new Error(changedText));
      endSending();
    },

    /** Without a run id, whatever the agent works on. */
    async cancel(agentId: BusinessId, runId?: string): Promise<void> {
      assertSignedIn('登录状态无效，请重新登录');
      // What the connector does not know it cannot tell the end of.
      const forget = () => {
        for (const [id, { agentId: worker, call }] of running) if (runId ? id === runId : worker === agentId) call.abort();
      };
      try {
        const { cancelled } = await cancelLocalRun(userId, runId, agentId);
        if (!cancelled) forget();
      } catch (failure) {
        forget();
        throw failure;
      } finally {
        void connectorStoreFor(userId).refresh();
      }
    },
  };
}

const newRun = (runId: string, request: PrivateRunRequest, agentName: string): PrivateRun => {
  const now = new Date().toISOString();
  return {
    id: `live-${runId}`,
    liveRunId: runId,
    traceId: `trc-${runId}`.slice(0, 64),
    conversationId: request.conversationId,
    agentId: request.agentId,
    agentName,
    instruction: request.instruction,
    imageAttachmentId: request.imageAttachmentId ?? '',
    reply: '',
    stageText: '正在启动本机执行…',
    errorCode: '',
    status: 'running',
    executionMode: 'local_direct',
    createTime: now,
    updateTime: now,
    artifacts: [],
  };
};

const toFinishedRun = (
  request: PrivateRunRequest,
  { liveRunId = '', traceId }: PrivateRun,
  { artifacts = [], stageMetrics, ...end }: RunEnd,
): FinishedRun => ({
  record: { ...request, requestId: liveRunId, traceId, ...end, stageMetricsJson: stageMetrics && JSON.stringify(stageMetrics) },
  files: artifacts.map(({ name }) => name),
});
