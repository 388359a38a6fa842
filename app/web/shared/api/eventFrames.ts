import { withTimeout } from '#web/shared/async/withTimeout.ts';

export interface EventFrame {
  /** Empty for a frame without a name. */
  readonly event: string;
  readonly data: string;
}

export interface EventFrameOptions {
  /** Gives up when this many characters have come without a frame's end. */
  readonly maxBuffer?: number;
  /** The text of the error for that. */
  readonly tooLong?: string;
  /** Whether a last frame without its closing blank line counts. */
  readonly takeRest?: boolean;
  /** Whether frames without a name count. */
  readonly unnamed?: boolean;
  /** Gives up when nothing at all has come for so long. */
  readonly maxSilenceMs?: number;
}

/**
 * Reads server-sent events until the body ends or `onFrame` answers true. The body is always cancelled at the end, so that the service
 * learns that nobody listens any more.
 */
export async function readEventFrames(
  body: ReadableStream<Uint8Array>,
  onFrame: (frame: EventFrame) => boolean | undefined,
  {
    maxBuffer = Number.POSITIVE_INFINITY,
    tooLong = '收到的内容过长',
    takeRest = false,
    unnamed = false,
    maxSilenceMs,
  }: EventFrameOptions = {},
): Promise<void> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  const isLast = (text: string) => {
    const frame = parseFrame(text);
    return frame !== undefined && (unnamed || frame.event !== '') && onFrame(frame) === true;
  };
  let rest = '';
  try {
    for (;;) {
      const { done, value } = await (maxSilenceMs
        ? withTimeout(undefined, maxSilenceMs, '连接已中断', () => reader.read())
        : reader.read());
      rest += decoder.decode(value, { stream: !done });
      const frames = rest.split(/\r?\n\r?\n/);
      rest = frames.pop() ?? '';
      if (frames.some(isLast)) return;
      if (rest.length > maxBuffer) throw new Error(tooLong);
      if (done) {
        if (takeRest) isLast(rest);
        return;
      }
    }
  } finally {
    reader.cancel().catch(() => undefined);
    reader.releaseLock();
  }
}

function parseFrame(text: string): EventFrame | undefined {
  const lines = text.split(/\r?\n/);
  const data = lines.filter((line) => line.startsWith('data:')).map((line) => line.slice(5).replace(/^ /, ''));
  if (data.length === 0) return undefined;
  const event =
    lines
      .find((line) => line.startsWith('event:'))
      ?.slice(6)
      .trim() ?? '';
  return { event, data: data.join('\n') };
}
