import { httpClient } from '#web/shared/api/httpClient.ts';

const app = '/app-api/vizid/app';

/** Agents that run with an outside platform, and outside assistants. Ids enter a path through `pathPart`. */
export const integrationApi = {
  get: (path: string, signal?: AbortSignal) => httpClient.get(app + path, { signal }),
  post: (path: string, body: object) => httpClient.post(app + path, body),
  put: (path: string, body: object) => httpClient.put(app + path, body),
};
