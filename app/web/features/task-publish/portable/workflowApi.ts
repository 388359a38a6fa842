import type { Row } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { readCase, readCases, readMyCases, readTracePage, type WorkflowEvent } from './workflowRecords.ts';

const basePath = '/workflow-api/v1';
const casePath = (caseId: string) => `${basePath}/cases/${pathPart(caseId)}`;

/** The service that turns a requirement into a submitted piece of work. It owns the cases and says what is allowed. */
export const workflowApi = {
  /** Begins the case, or takes it up again: its id is the client's own. */
  startCase: (body: CaseStart) => httpClient.post(`${basePath}/cases`, body).then((answer) => readCase(answer, body.case_id)),
  getMyCases: (signal: AbortSignal) => httpClient.get(`${basePath}/cases`, { signal }).then(readMyCases),
  getCase: (caseId: string, signal: AbortSignal) => httpClient.get(casePath(caseId), { signal }).then((answer) => readCase(answer, caseId)),
  sendEvent: (caseId: string, event: WorkflowEvent) =>
    httpClient.post(`${casePath(caseId)}/events`, event).then((answer) => readCase(answer, caseId)),
  getEventResult: (caseId: string, eventId: string, signal: AbortSignal) =>
    httpClient.get(`${casePath(caseId)}/events/${pathPart(eventId)}/result`, { signal }),
  getTrace: (caseId: string, after: string, signal: AbortSignal) =>
    httpClient.get(`${casePath(caseId)}/trace`, { params: { after }, signal }).then(readTracePage),
  getHandoffs: (signal: AbortSignal) => httpClient.get(`${basePath}/handoffs`, { signal }).then(readCases),
  getOpsSummary: (signal: AbortSignal) => httpClient.get(`${basePath}/ops/summary`, { signal }),
};

export interface CaseStart extends Row {
  readonly case_id: string;
  readonly pack_id: string;
  readonly host_mode?: string;
}
