import { asRecord, pickText, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';

export type AgentFlowScene = 'AGENT_REGISTER' | 'AGENT_SERVICE_LISTING';

/** What the assistant proposes for a form. */
export interface AgentFlowGuideReply {
  readonly reply: string;
  /** Texts by the names of the form's fields. */
  readonly fields: Readonly<Record<string, string>>;
  /** An outside platform on which the agent had better run. */
  readonly provider: string;
}

export const agentFlowApi = {
  guide: (scene: AgentFlowScene, message: string): Promise<AgentFlowGuideReply> =>
    httpClient.post(`/app-api/vizid/app/agent-flow/${scene}/guide`, { message }).then(toReply),
};

function toReply(answer: unknown): AgentFlowGuideReply {
  const row = recordOrEmpty(answer);
  const fields: Row = asRecord(row.fields) ?? {};
  const texts = Object.keys(fields).map((name) => [name, pickText(fields, name)] as const);
  return {
    reply: pickText(row, 'reply'),
    fields: Object.fromEntries(texts.filter(([, text]) => text)),
    provider: pickText(row, 'provider'),
  };
}
