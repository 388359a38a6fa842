import { asRecord, pickText, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';

export type AgentFlowScene = 'AGENT_REGISTER' | 'AGENT_SERVICE_LISTING';

/** What the assistant proposes for a form. */
export type AgentFlowGuideReply = Readonly<ReturnType<typeof toReply>>;

export const agentFlowApi = {
  guide: (scene: AgentFlowScene, message: string) =>
    httpClient.post(`/app-api/vizid/app/agent-flow/${scene}/guide`, { message }).then(toReply),
};

function toReply(answer: unknown) {
  const row = recordOrEmpty(answer);
  const fields: Row = asRecord(row.fields) ?? {};
  const texts = Object.keys(fields).map((name) => [name, pickText(fields, name)] as const);
  return {
    reply: pickText(row, 'reply'),
    /** Texts by the names of the form's fields. */
    fields: Object.fromEntries(texts.filter(([, text]) => text)) as Readonly<Record<string, string>>,
    /** An outside platform on which the agent had better run. */
    provider: pickText(row, 'provider'),
  };
}
