import { type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import type { agentListingBody } from './agentListingForm.ts';

const base = '/app-api/vizid/app/aiagent';

export const agentListingApi = {
  /** Agents of all kinds have listings, so nothing is asked of this one's configuration. */
  agent: (id: BusinessId, signal?: AbortSignal): Promise<Row> =>
    httpClient.get(`${base}/agent/${pathPart(id)}`, { signal }).then(recordOrEmpty),
  create: (body: ReturnType<typeof agentListingBody>) => httpClient.post(`${base}/listing/create`, body),
};
