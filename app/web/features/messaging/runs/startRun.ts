import type { Row } from '#web/shared/api/answerReaders.ts';
import { type LocalRunRequest, startLocalRun } from '#web/shared/connector/localRuns.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import type { PrivateRun } from './privateRuns.ts';

export type RunProgress = Partial<Pick<PrivateRun, 'traceId' | 'stageText' | 'reply'>>;

export interface RunEnd {
  readonly status: 'completed' | 'failed' | 'cancelled';
  readonly reply: string;
  readonly traceId?: string;
  readonly errorCode?: string;
  readonly durationMs?: number | undefined;
  readonly stageMetrics?: Row | undefined;
  readonly artifacts?: readonly { readonly name: string }[];
}

const cancelled = { status: 'cancelled', reply: '已取消' } as const;

/** Has the connector carry out a run. Resolves when it has started, and fails when it does not start; from then on it always ends. */
export function startRun(
  request: LocalRunRequest,
  signal: AbortSignal,
  onProgress: (progress: RunProgress) => void,
): Promise<{ readonly ended: Promise<RunEnd> }> {
  // A promise takes its first outcome only: what comes after the start cannot fail it any more, nor can a run end twice.
  return new Promise((resolve, reject) => {
    let hasStarted = false;
    let end: (how: RunEnd) => void = () => undefined;
    const ended = new Promise<RunEnd>((settle) => {
      end = settle;
    });
    const start = ({ traceId }: { readonly traceId: string }) => {
      hasStarted = true;
      onProgress({ traceId });
      resolve({ ended });
    };
    signal.addEventListener('abort', () => {
      end(cancelled);
      reject(signal.reason);
    });
    const refuse = (text: string, code: string, traceId: string) => reject(Object.assign(new Error(text), { code, traceId }));

    startLocalRun(
      request,
      {
        onStarted: start,
        onStage: ({ label }) => hasStarted && onProgress({ stageText: label }),
        onDelta: ({ text }) => onProgress({ reply: text, stageText: '' }),
        onCompleted(event) {
          // Though its start was never told, the work is done and must not be asked for again.
          start(event);
          end({ ...event, status: 'completed' });
        },
        onFailed({ error, code, ...event }) {
          end({ ...event, status: 'failed', reply: error, errorCode: code });
          refuse(error, code, event.traceId);
        },
        onCancelled({ error, ...event }) {
          end({ ...event, ...cancelled });
          refuse(error || '已取消调用', 'EXECUTION_CANCELLED', event.traceId);
        },
      },
      signal,
    ).catch((failure) => {
      end({ status: 'failed', reply: failureText(failure, '本机执行中断'), errorCode: 'STREAM_ERROR' });
      reject(failure);
    });
  });
}
