import { isSet, pickNumber, pickText, type Row, readEach, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { toCaseRow, toFdeCase, toFdeHome, toLearningItem, toOpenNeed, toPointsPreview, toQueueEntry, toReception } from './fdeRecords.ts';

export const fdeApiBase = '/app-api/vizid/app/fde';
const agents = '/app-api/vizid/app/aiagent';
const receptionOf = (conversationId: BusinessId) => `/reception/conversations/${pathPart(conversationId)}`;

const read = (path: string, options: Parameters<typeof httpClient.get>[1] = {}) => httpClient.get(`${fdeApiBase}${path}`, options);
/** Each write takes effect once for the `requestId` in its body. */
const write = (path: string, body: object) => httpClient.post(`${fdeApiBase}${path}`, body);

/** The cloud FDE: people who take a need on in a talk, price it in points, and carry it through until it is of use. */
export const fdeApi = {
  read,
  write,
  getHome: (signal?: AbortSignal) => read('/home', { signal }).then(toFdeHome),
  getCase: (id: BusinessId, signal?: AbortSignal) => read(`/cases/${pathPart(id)}`, { signal }).then(toFdeCase),
  getOpenNeeds: (signal?: AbortSignal) =>
    read('/cases', { params: { scope: 'available' }, signal }).then((answer) => readEach(toOpenNeed)(answer)),
  getLearning: (signal?: AbortSignal) => read('/learning', { signal }).then((answer) => readEach(toLearningItem)(answer)),
  previewPoints: (amount: string, redeem: boolean, signal?: AbortSignal) =>
    read('/points/preview', { params: { amount, redeem }, signal }).then(toPointsPreview),

  getReceptionQueue: (signal?: AbortSignal) => read('/reception/queue', { signal }).then((answer) => readEach(toQueueEntry)(answer)),
  getReception: (conversationId: BusinessId, signal?: AbortSignal) => read(receptionOf(conversationId), { signal }).then(toReception),
  /** What was done in a conversation that has no reception any more. */
  getPastCase: (conversationId: BusinessId, signal?: AbortSignal) =>
    read(`/conversations/${pathPart(conversationId)}`, { signal })
      .then(recordOrEmpty)
      .then(toCaseRow),
  claimReception: (conversationId: BusinessId, expectedVersion: number, requestId: string) =>
    write(`${receptionOf(conversationId)}/claim`, { requestId, expectedVersion }),

  /** The provider's own agents that can be given work. */
  getAgents: (signal?: AbortSignal) =>
    httpClient
      .get(`${agents}/agent/page`, { params: { pageSize: 100 }, signal })
      .then((answer) => readEach(toAgent)(answer).filter(({ isEnabled }) => isEnabled)),
  /** What an agent has done with an instruction. Only its owner sees it. */
  getRun: (id: string, signal?: AbortSignal) => httpClient.get(`${agents}/private-run/${pathPart(id)}`, { signal }).then(toAgentRun),
};

/** Opens the user's conversation with the cloud FDE, the same one for the same request id. Gives its id. */
export const openFdeReception = (requestId: string): Promise<string> => write('/reception/open', { requestId }).then(conversationIn);

/** Opens the conversation in which a case is worked on. Gives its id. */
export const openFdeCaseWorkbench = (caseId: BusinessId, requestId: string): Promise<string> =>
  write(`/cases/${pathPart(caseId)}/workbench`, { requestId }).then(conversationIn);

export function conversationIn(answer: unknown): string {
  const id = pickText(recordOrEmpty(answer), 'conversationId');
  if (!id) throw new Error('会话暂未打开，请重试');
  return id;
}

const toAgent = (row: Row) => ({
  id: pickText(row, 'id'),
  name: pickText(row, 'displayName', 'agentName'),
  isEnabled: pickNumber(row, 'agentStatus') === 1,
  isOnline: isSet(row, 'online'),
});

export function toAgentRun(answer: unknown) {
  const row = recordOrEmpty(answer);
  return { id: pickText(row, 'id'), status: pickText(row, 'status'), reply: pickText(row, 'reply') };
}
