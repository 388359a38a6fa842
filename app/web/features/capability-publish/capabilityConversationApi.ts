import { toPublishReadiness } from '#web/features/ai-publish/publishGuidance.ts';
import { pickFlag, pickText, type Row, readPage, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { readTurnStream, type TurnOptions } from '#web/shared/api/assistantTurn.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient, type RequestOptions } from '#web/shared/api/httpClient.ts';
import { toCapabilityCard } from './capabilityCard.ts';
import { type CapabilityPublishSession, toCapabilitySession, toCapabilityTurn, toReviewedObject } from './capabilityRecords.ts';

type Revision = CapabilityPublishSession['publishRevision'];

interface StartRequest {
  /** Goes on with the active conversation, if there is one. */
  readonly resume?: boolean;
  /** Opens this card for editing. A short id may go out as a number. */
  readonly capabilityId?: BusinessId | number;
  /** What the caller has seen. `null`: no conversation. */
  readonly expectedActiveSessionId?: BusinessId | null;
  readonly expectedRevision?: Revision;
  /** Gives up what was never saved as a card. */
  readonly replaceUnsaved?: boolean;
}

interface TurnWords {
  readonly clientTurnId: string;
  readonly content: string;
  readonly expectedRevision: Revision;
  /** The words were picked, not typed. */
  readonly immediate: boolean;
  /** Fields that the words set by themselves. */
  readonly patch?: object | undefined;
}

const base = '/app-api/vizid/app/user/capability';
const conversation = (sessionId: BusinessId) => `${base}/conversation/${pathPart(sessionId)}`;
const turn = (sessionId: BusinessId, turnId: string) => `${conversation(sessionId)}/turns/${pathPart(turnId)}`;
const capability = (capabilityId: BusinessId) => `${base}/${pathPart(capabilityId)}`;

/** What the service offers for writing capability cards: the account's one active conversation, and the cards that come of it. */
export const capabilityConversationApi = {
  getActive: (options?: RequestOptions) =>
    httpClient.get(`${base}/conversation/active`, options).then((answer) => (answer ? toCapabilitySession(answer) : undefined)),
  start: (request: StartRequest, options?: RequestOptions) =>
    httpClient.post(`${base}/conversation/start`, { ...request, sourceChannel: 'telvaro-web' }, options).then(toCapabilitySession),
  getConversation: (sessionId: BusinessId, options?: RequestOptions) =>
    httpClient.get(conversation(sessionId), options).then(toCapabilitySession),
  abandon: (sessionId: BusinessId) => httpClient.post(`${conversation(sessionId)}/abandon`, {}),
  putDraft: (sessionId: BusinessId, snapshot: Row, expectedRevision: Revision, options?: RequestOptions) =>
    httpClient.put(`${conversation(sessionId)}/draft`, { snapshot, expectedRevision }, options).then(toCapabilitySession),
  /** Makes the card, or writes to it; and hands it to the reviewers when asked to. */
  save: (sessionId: BusinessId, snapshot: Row, submitForReview: boolean, expectedRevision: Revision, options?: RequestOptions) =>
    httpClient.post(`${conversation(sessionId)}/save`, { snapshot, submitForReview, expectedRevision }, options).then(toSaveReceipt),

  submitTurn: (sessionId: BusinessId, words: TurnWords, options?: RequestOptions) =>
    httpClient
      .post(`${conversation(sessionId)}/turns`, { ...words, channel: 'web', structured: words.patch !== undefined }, options)
      .then((answer) => pickText(recordOrEmpty(answer), 'turnId')),
  getTurn: (sessionId: BusinessId, turnId: string, options?: RequestOptions) => httpClient.get(turn(sessionId, turnId), options),
  streamTurn: (sessionId: BusinessId, turnId: string, options: TurnOptions) =>
    readTurnStream(
      `${turn(sessionId, turnId)}/stream`,
      (signal) => capabilityConversationApi.getTurn(sessionId, turnId, { signal }),
      options,
    ).then(toCapabilityTurn),
  cancelTurn: (sessionId: BusinessId, turnId: string) => httpClient.post(`${turn(sessionId, turnId)}/cancel`, {}),
  /** The same as a turn, on a service that knows no turns. */
  sendMessage: (
    sessionId: BusinessId,
    { content, expectedRevision, patch }: Omit<TurnWords, 'clientTurnId' | 'immediate'>,
    options?: RequestOptions,
  ) =>
    httpClient
      .post(`${conversation(sessionId)}/message`, { content, structured: patch !== undefined, expectedRevision, patch }, options)
      .then(toCapabilitySession),
  precheckSession: (sessionId: BusinessId, deep = false) =>
    httpClient.post(`${conversation(sessionId)}/precheck`, undefined, { params: { deep } }).then(toPublishReadiness),

  getCapabilityMine: (page: { readonly pageNo: number; readonly pageSize: number }) =>
    httpClient.get(`${base}/page`, { params: page }).then(readPage(toCapabilityCard)),
  getCapability: (capabilityId: BusinessId, options?: RequestOptions) =>
    httpClient.get(capability(capabilityId), options).then(toReviewedObject),
  getServicePackage: (capabilityId: BusinessId, options?: RequestOptions) =>
    httpClient.get(`${capability(capabilityId)}/service-package`, options).then(toReviewedObject),
  publish: (capabilityId: BusinessId, scopeType: number, options?: RequestOptions) =>
    httpClient.post(`${capability(capabilityId)}/publish`, { scopeType }, options),
  /** Takes the card back from its review, with its package if that is under review too. */
  withdrawReview: (capabilityId: BusinessId, options?: RequestOptions) =>
    httpClient.post(`${capability(capabilityId)}/review/withdraw`, {}, options),
  withdrawServicePackageReview: (capabilityId: BusinessId, packageId: BusinessId, options?: RequestOptions) =>
    httpClient.post(`${capability(capabilityId)}/service-package/${pathPart(packageId)}/review/withdraw`, {}, options),
  revise: (capabilityId: BusinessId) => httpClient.post(`${capability(capabilityId)}/revise`, {}),
  cancelRevise: (capabilityId: BusinessId) => httpClient.post(`${capability(capabilityId)}/revise/cancel`, {}),
  unpublish: (capabilityId: BusinessId) => httpClient.post(`${capability(capabilityId)}/unpublish`, {}),
  remove: (capabilityId: BusinessId) => httpClient.delete(capability(capabilityId)),
};

function toSaveReceipt(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    capabilityId: pickText(row, 'capabilityId'),
    submitted: pickFlag(row, 'submitted') === true,
  };
}
