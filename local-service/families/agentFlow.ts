import { randomUUID } from 'node:crypto';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import type { ActiveFault, Match } from '#local-service/core/traffic.ts';

/** What goes on between a user and the platform's assistant: questions before a request, and help with a form. */
export function agentFlow({ control }: Core) {
  const unconfirmed = new Map<string, ActiveFault>();

  const endpoints: Endpoints = {
    /** A request that needs a confirmation is refused until its user has confirmed the flow. */
    'POST agent-flow/confirm/:flowId': ({ path }) => {
      const flowId = path.text('flowId');
      found(unconfirmed.get(flowId), '确认请求不存在或已处理').release();
      unconfirmed.delete(flowId);
    },
    'POST agent-flow/:scene/guide': ({ path, body }) => {
      const message = body.text('message').trim();
      const propose = proposals.get(path.text('scene')) ?? refuse(404, '没有这类填写助手');
      return message ? propose(message) : refuse(400, '请先描述用途和交付内容');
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

/** What the assistant makes of a sentence, by the form that it is for. */
const proposals = new Map<string, (message: string) => object>([
  [
    'AGENT_REGISTER',
    (message: string) => ({
      reply: '已按你的描述整理出基本资料，采用后仍可修改。',
      fields: { displayName: nameIn(message), agentCode: codeIn(message), codexModel: 'gpt-5-codex', publicDesc: message.slice(0, 1_000) },
      provider: ['coze', 'dify'].find((provider) => message.toLowerCase().includes(provider)) ?? (message.includes('扣子') ? 'coze' : ''),
    }),
  ],
  [
    'AGENT_SERVICE_LISTING',
    (message: string) => ({
      reply: '已整理出标题与服务说明，请核对交付内容后再采用。',
      fields: {
        title: nameIn(message),
        summary: `${message.slice(0, 900)}\n交付前由我逐项核对，附上成果文件与处理说明；资料不全时先与你确认再开始。`,
      },
    }),
  ],
]);

const nameIn = (message: string) => message.split(/[，。；,.;\n]/, 1)[0]?.slice(0, 24) ?? '';
const codeIn = (message: string) =>
  message
    .toLowerCase()
    .match(/[a-z0-9]+/g)
    ?.join('-')
    .slice(0, 40)
    .padEnd(3, '0') ?? 'document-helper';
