import { recordOrEmpty, textsOf } from '#web/shared/api/answerReaders.ts';
import { httpClient, type RequestOptions } from '#web/shared/api/httpClient.ts';

const base = '/app-api/vizid/app/agreement';

export interface AgreementDocument {
  readonly type: string;
  readonly version: string;
  readonly title: string;
  /** HTML or Markdown. */
  readonly content: string;
}

export const agreementApi = {
  status: (options?: RequestOptions) => httpClient.get(`${base}/status`, options),
  latest: (type: string, options?: RequestOptions) => httpClient.get(`${base}/latest`, { ...options, params: { type } }).then(readDocument),
  accept: (type: string, version: string, requestKey: string, options?: RequestOptions) =>
    httpClient.post(`${base}/accept`, { type, version, requestKey }, options),
};

const readDocument = (answer: unknown): AgreementDocument => textsOf(recordOrEmpty(answer), 'type', 'version', 'title', 'content');
