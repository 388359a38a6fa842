import { randomUUID } from 'node:crypto';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import { found } from '#local-service/core/refusal.ts';
import type { ActiveFault, Match } from '#local-service/core/traffic.ts';

/** Second confirmations: a request that needs one is refused until its user has confirmed the flow. */
export function agentFlow({ control }: Core) {
  const unconfirmed = new Map<string, ActiveFault>();

  const endpoints: Endpoints = {
    'POST agent-flow/confirm/:flowId': ({ path }) => {
      const flowId = path.text('flowId');
      found(unconfirmed.get(flowId), '确认请求不存在或已处理').release();
      unconfirmed.delete(flowId);
    },
  };

  return {
    endpoints,
    control: {
      /** Asks this question before the next request that matches; gives the flow's id. */
      askBefore(match: Match, question: string) {
        const flowId = randomUUID();
        const refusal = { code: 461, msg: `${question} [flow:${flowId}]`, times: Number.POSITIVE_INFINITY };
        unconfirmed.set(flowId, control.next(match, refusal));
        return flowId;
      },
    },
  };
}
