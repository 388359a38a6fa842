import { withTimeout } from '#web/shared/async/withTimeout.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';
import { asRecord, pickText, type Row, recordOrEmpty } from './answerReaders.ts';
import { type EventFrame, readEventFrames } from './eventFrames.ts';
import { httpClient } from './httpClient.ts';
import { parseJsonKeepingLongIds } from './longIds.ts';
import { isRefusal, RequestError, staleSessionError } from './requestError.ts';

/** How a turn of the assistant came out, with all that the service says of it. */
export interface TurnOutcome extends Row {
  /** One that is not among `finalStatuses` means that the turn still runs, but is no longer followed here. */
  readonly status: string;
  readonly errorMessage?: string;
}

export interface TurnOptions {
  readonly signal?: AbortSignal | undefined;
  readonly onStage?: ((text: string) => void) | undefined;
  /** Each text takes the place of the one before it. */
  readonly onDelta?: ((text: string) => void) | undefined;
}

interface AssistantTurn<Outcome> extends TurnOptions {
  /** Hands over the user's words and gives the turn's id. */
  readonly submit: (signal: AbortSignal) => Promise<string>;
  readonly stream: (turnId: string, options: TurnOptions) => Promise<Outcome>;
  readonly cancel: (turnId: string) => Promise<unknown>;
  /** Answers in one request, for a service without turns. Only called when it refused `submit`, so that no words go out twice. */
  readonly withoutTurns?: (signal: AbortSignal) => Promise<Outcome | undefined>;
}

/**
 * Submits a turn and follows it. `stop` also ends the turn on the service; aborting `signal` leaves it running there. After either, the
 * outcome is undefined.
 */
export function runAssistantTurn<Outcome extends TurnOutcome>({
  submit,
  stream,
  cancel,
  withoutTurns,
  signal,
  onStage,
  onDelta,
}: AssistantTurn<Outcome>) {
  const stopped = new AbortController();
  const ended = signal ? AbortSignal.any([signal, stopped.signal]) : stopped.signal;
  let turnId: string | undefined;

  async function run(): Promise<Outcome | undefined> {
    try {
      turnId = await submit(ended);
    } catch (failure) {
      if (withoutTurns && isUnknownPath(failure)) return withoutTurns(ended);
      throw failure;
    }
    return stream(turnId, { signal: ended, onStage, onDelta });
  }

  return {
    outcome: run().then(
      (outcome) => (ended.aborted ? undefined : outcome),
      (failure: unknown) => {
        if (!ended.aborted) throw failure;
        return undefined;
      },
    ),
    stop() {
      stopped.abort();
      if (turnId) cancel(turnId).catch(() => undefined);
    },
  };
}

const isUnknownPath = (failure: unknown) => failure instanceof RequestError && (failure.code === 404 || failure.httpStatus === 404);

/** While it works on a turn, the service sends something more often than this. A longer silence means a lost connection. */
const maxSilenceMs = 45_000;

/** Follows a turn by its stream, and by reading it again and again when the stream is lost. */
export async function readTurnStream(
  path: string,
  readTurn: ReadTurn,
  { signal, onStage, onDelta }: TurnOptions = {},
): Promise<TurnOutcome> {
  const isCurrent = captureSession();
  try {
    const body = await httpClient.stream(path, { headers: { Accept: 'text/event-stream' }, timeout: maxSilenceMs, signal });
    const outcome = await readTurnEvents(body, { onStage, onDelta });
    if (outcome) return outcome;
  } catch (failure) {
    if (signal?.aborted) throw failure;
  }
  return pollTurnUntilSettled(readTurn, isCurrent, signal);
}

async function readTurnEvents(body: ReadableStream<Uint8Array>, listener: TurnOptions): Promise<TurnOutcome | undefined> {
  let outcome: TurnOutcome | undefined;
  const hear = ({ event, data }: EventFrame) => {
    outcome = readTurnEvent(event, data, listener);
    return outcome !== undefined;
  };
  await readEventFrames(body, hear, { maxSilenceMs });
  return outcome;
}

function readTurnEvent(event: string, data: string, { onStage, onDelta }: TurnOptions): TurnOutcome | undefined {
  switch (event) {
    case 'turn_stage': {
      const stage = pickText(readPayload(data), 'text', 'message');
      if (stage) onStage?.(stage);
      return undefined;
    }
    case 'delta': {
      const { text } = readPayload(data);
      if (text && typeof text === 'string') onDelta?.(text);
      return undefined;
    }
    case 'turn_done': {
      const payload = readPayload(data);
      return { ...payload, status: pickText(payload, 'status') || 'completed' };
    }
    case 'error': {
      const payload = readPayload(data);
      const cancelled = payload.status === 'cancelled' || payload.kind === 'cancelled';
      const status = cancelled ? 'cancelled' : pickText(payload, 'status') || 'failed';
      const fallback = cancelled ? '已停止当前生成。' : '处理失败，请重试。';
      return { ...payload, status, errorMessage: pickText(payload, 'errorMessage', 'message', 'text') || fallback };
    }
  }
}

function readPayload(data: string): Row {
  const payload = asRecord(parseJsonKeepingLongIds(data));
  if (!payload) throw new Error('收到的内容无法读取');
  return payload;
}

/** The limit of one read: on a dead connection it would otherwise hang for longer than the whole polling may take. */
const maxReadMs = 5_000;

const finalStatuses = ['completed', 'superseded', 'failed', 'cancelled'];

type ReadTurn = (signal?: AbortSignal) => Promise<unknown>;

async function pollTurnUntilSettled(readTurn: ReadTurn, isCurrent: () => boolean, signal?: AbortSignal): Promise<TurnOutcome> {
  const deadline = Date.now() + 20_000;
  for (;;) {
    if (signal?.aborted) throw new DOMException('已取消', 'AbortError');
    // Another user may have signed in meanwhile: they must not ask for the turn of this one.
    if (!isCurrent()) throw staleSessionError();
    const isLastRead = Date.now() >= deadline;
    const turn = recordOrEmpty(await (isLastRead ? readTurn(signal) : readTurnIfReachable(readTurn, signal)));
    const status = pickText(turn, 'status');
    if (isLastRead || finalStatuses.includes(status)) return { ...turn, status };
    await new Promise((resolve) => setTimeout(resolve, 600));
  }
}

/** The network that broke the stream may be away for a while, but the turn goes on: only a refusal ends the polling. */
const readTurnIfReachable = (readTurn: ReadTurn, signal?: AbortSignal) =>
  withTimeout(signal, maxReadMs, '服务端响应超时，请稍后重试', readTurn).catch((failure: unknown) => {
    if (isRefusal(failure)) throw failure;
  });
