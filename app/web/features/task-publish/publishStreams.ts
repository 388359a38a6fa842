import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { readTurnStream, type TurnOptions } from '#web/shared/api/assistantTurn.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { readEventFrames } from '#web/shared/api/eventFrames.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { parseJsonKeepingLongIds } from '#web/shared/api/longIds.ts';
import { type PublishTurn, toPublishTurn } from './publishRecords.ts';
import { publishSessionPath, taskPublishApi } from './taskPublishApi.ts';

/** What either stream tells is only how the work goes on. What came of it is read from the session. */

export interface PlanRunResult {
  readonly ok: boolean;
  readonly message: string;
}

type OnProgress = (text: string) => void;

/** Has the assistant write the plan. Once begun it cannot be stopped from here. */
export async function streamPublishPlan(sessionId: BusinessId, onProgress: OnProgress): Promise<PlanRunResult> {
  const body = await httpClient.stream(`${publishSessionPath(sessionId)}/agent-run/stream`, {
    body: { sourceStage: 'conversation', agentStage: 'plan' },
    headers: { Accept: 'text/event-stream' },
    timeout: 360_000,
  });
  return readPlanRunStream(body, onProgress);
}

const planner = 'planner_agent';

export async function readPlanRunStream(body: ReadableStream<Uint8Array>, onProgress: OnProgress): Promise<PlanRunResult> {
  let result: PlanRunResult | undefined;
  const tell = (text: unknown) => {
    if (text && typeof text === 'string') onProgress(text);
  };
  await readEventFrames(
    body,
    ({ event, data }) => {
      if (!planEvents.includes(event)) return false;
      const { ok, message, agentId, text } = recordOrEmpty(parseJsonKeepingLongIds(data));
      if (event === 'agent_started') tell(message);
      if (event === 'delta' && agentId === planner) tell(text);
      if (event === 'error') result = { ok: false, message: pickText({ message }, 'message') };
      if (event === 'run_done') {
        if (typeof ok !== 'boolean') throw new Error('方案生成完成回执无效。');
        result = { ok, message: pickText({ message }, 'message') };
      }
      return result !== undefined;
    },
    { maxBuffer: 8 * 1024 ** 2, tooLong: '方案进度事件过大。' },
  );
  if (!result) throw new Error('方案生成连接已结束，尚未收到完成回执。');
  return result;
}

const planEvents = ['agent_started', 'delta', 'run_done', 'error'];

/** Follows a turn that was submitted. */
export const streamPublishTurn = (sessionId: BusinessId, turnId: string, options: TurnOptions): Promise<PublishTurn> =>
  readTurnStream(
    `${publishSessionPath(sessionId)}/turns/${pathPart(turnId)}/stream`,
    (signal) => taskPublishApi.getTurn(sessionId, turnId, { signal }),
    options,
  ).then(toPublishTurn);
