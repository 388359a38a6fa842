import { asRecord, pickNumber, pickText, type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { readEventFrames } from '#web/shared/api/eventFrames.ts';
import { parseJsonKeepingLongIds } from '#web/shared/api/longIds.ts';
import { connectorRequest, readRecord } from './connectorRequest.ts';
import { type LocalActiveRun, readActiveRun } from './localState.ts';

export interface LocalRunRequest {
  readonly userId: BusinessId;
  readonly agentId: BusinessId;
  readonly runId: string;
  readonly traceId: string;
  readonly conversationId: BusinessId;
  readonly instruction: string;
  readonly reasoningEffort?: string | undefined;
  /** Empty to use the agent's own setting. */
  readonly sandboxMode: string;
  readonly workingDirectory?: string | undefined;
  readonly agentConfig: {
    readonly revision?: number | undefined;
    readonly codexModel?: string | undefined;
    readonly sandboxMode?: string | undefined;
    readonly reasoningEffort?: string | undefined;
    readonly displayName: string;
  };
  readonly image?: { readonly base64: string; readonly mimeType: string; readonly sha256: string } | undefined;
}

interface RunEnd {
  readonly traceId: string;
  readonly durationMs: number | undefined;
  readonly stageMetrics: Row | undefined;
}

export interface LocalRunHandlers {
  readonly onStarted?: (event: { readonly traceId: string }) => void;
  readonly onStage?: (event: { readonly label: string }) => void;
  /** Always gets the whole reply so far. */
  readonly onDelta?: (event: { readonly text: string }) => void;
  readonly onCompleted?: (event: RunEnd & { readonly reply: string; readonly artifacts: readonly { readonly name: string }[] }) => void;
  readonly onFailed?: (event: RunEnd & { readonly code: string; readonly error: string }) => void;
  readonly onCancelled?: (event: RunEnd & { readonly error: string }) => void;
}

/** The connector did not take the run. */
export class LocalRunRefusal extends Error {
  readonly code: string;
  readonly traceId: string;
  /** What the agent is busy with instead. */
  readonly activeRun: LocalActiveRun | undefined;

  constructor(answer: Row, traceId: string) {
    super(pickText(answer, 'error') || '启动本机智能体执行失败');
    this.code = pickText(answer, 'code');
    this.traceId = pickText(answer, 'traceId') || traceId;
    const active = asRecord(answer.activeRun);
    this.activeRun = active && readActiveRun(active);
  }
}

const interrupted = '本机执行连接意外中断，请重试。';

/** Starts a run and reports to the handlers until it has ended. */
export const startLocalRun = (request: LocalRunRequest, handlers: LocalRunHandlers, signal: AbortSignal): Promise<void> =>
  connectorRequest('/local/runs', {
    body: request,
    traceId: request.traceId,
    signal,
    answer: async (response) => {
      if (!response.ok) {
        const traceId = response.headers.get('X-Trace-Id') ?? request.traceId;
        throw new LocalRunRefusal((await readRecord(response)) ?? {}, traceId);
      }
      if (!response.body) throw new Error('本机连接器未返回流式响应');
      await followRun(response.body, request, handlers, signal);
    },
  });

async function followRun(
  body: ReadableStream<Uint8Array>,
  { traceId }: LocalRunRequest,
  handlers: LocalRunHandlers,
  signal: AbortSignal,
): Promise<void> {
  let reply = '';
  let hasEnded = false;

  const take = (event: string, data: Row) => {
    const end: RunEnd = {
      traceId: pickText(data, 'traceId') || traceId,
      durationMs: pickNumber(data, 'durationMs'),
      stageMetrics: asRecord(data.stageMetrics),
    };
    const error = pickText(data, 'error');
    hasEnded ||= ['completed', 'failed', 'cancelled'].includes(event);
    switch (event) {
      case 'started':
        return handlers.onStarted?.({ traceId: end.traceId });
      case 'stage':
        return handlers.onStage?.({ label: pickText(data, 'label') });
      case 'delta':
        reply = typeof data.text === 'string' ? data.text : reply + textOf(data.append);
        return handlers.onDelta?.({ text: reply });
      case 'completed': {
        const artifacts = readList(data.artifacts).map((file) => ({ name: pickText(recordOrEmpty(file), 'name') }));
        return handlers.onCompleted?.({ ...end, reply: textOf(data.reply), artifacts });
      }
      case 'failed':
        return handlers.onFailed?.({ ...end, code: pickText(data, 'code'), error });
      case 'cancelled':
        return handlers.onCancelled?.({ ...end, error });
    }
  };

  await readEventFrames(
    body,
    ({ event, data }) => {
      const record = asRecord(parseJsonKeepingLongIds(data));
      if (record) take(event, record);
      return false;
    },
    { takeRest: true },
  ).catch((failure) => {
    // The browser's own words for a broken stream are of no use to the user.
    throw failure instanceof TypeError && !signal.aborted ? new Error(interrupted, { cause: failure }) : failure;
  });
  if (!hasEnded && !signal.aborted) take('failed', { code: 'STREAM_INTERRUPTED', error: interrupted });
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

const cancelFault = '取消失败';
const artifactFault = '读取本机生成的文件失败';

/** Without a run id it cancels whatever the agent works on. `cancelled` is false when there was nothing to cancel. */
export const cancelLocalRun = (userId: BusinessId, runId?: string, agentId?: BusinessId): Promise<{ readonly cancelled: boolean }> =>
  connectorRequest('/local/runs/cancel', {
    body: { userId, ...(runId && { runId }), ...(agentId?.trim() && { agentId }) },
    limit: 8_000,
    fallback: cancelFault,
    answer: async (response) => {
      const record = await readRecord(response);
      if (!record) throw new Error(cancelFault);
      return { cancelled: record.cancelled === true };
    },
  });

export const fetchLocalRunArtifact = (userId: BusinessId, runId: string, name: string): Promise<Blob> =>
  connectorRequest(`/local/runs/${pathPart(runId)}/artifacts/${pathPart(name)}?userId=${encodeURIComponent(userId)}`, {
    limit: 60_000,
    fallback: artifactFault,
    answer: (response) => (response.ok ? response.blob() : Promise.reject(new Error(artifactFault))),
  });
