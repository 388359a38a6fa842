import { recordOrEmpty, textsOf } from '#web/shared/api/answerReaders.ts';
import { httpClient, type RequestOptions } from '#web/shared/api/httpClient.ts';

const base = '/app-api/vizid/app/agreement';

export type AgreementDocument = ReturnType<typeof readDocument>;

export const agreementApi = {
  status: (options?: RequestOptions) => httpClient.get(`${base}/status`, options),
  latest: (type: string, options?: RequestOptions) => httpClient.get(`${base}/latest`, { ...options, params: { type } }).then(readDocument),
  accept: (type: string, version: string, requestKey: string, options?: RequestOptions) =>
    httpClient.post(`${base}/accept`, { type, version, requestKey }, options),
};

/** The content is HTML or Markdown. */
const readDocument = (answer: unknown) => textsOf(recordOrEmpty(answer), 'type', 'version', 'title', 'content');
