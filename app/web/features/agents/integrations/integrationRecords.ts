import type { ServiceInputField } from '#web/features/agents/serviceListing.ts';
import { asRecord, isSet, pickNumber, pickText, type Row, readList, recordOrEmpty, textsOf } from '#web/shared/api/answerReaders.ts';
import { textOr } from '#web/shared/format/text.ts';
import { channelsOf } from './integrationLabels.ts';
import type { InputValues } from './StructuredInputs.tsx';

/** Records of the work with outside platforms. Texts that they do not have are empty. */

export type IntegrationConnection = Readonly<ReturnType<typeof toConnection>>;
export type ExternalBinding = Readonly<ReturnType<typeof toBinding>>;
export type IntegrationTestRun = Readonly<ReturnType<typeof toTestRun>>;
export type AssistantInstallation = Readonly<ReturnType<typeof toInstallation>>;
export type ExternalIntent = Readonly<ReturnType<typeof toIntent>>;
export type AssistantCredential = Readonly<ReturnType<typeof toCredential>>;

/** Here every number but 0 is a yes, too. */
const isYes = (row: Row, name: string) => isSet(row, name) || (pickNumber(row, name) ?? 0) !== 0;
const revisionOf = (row: Row, name = 'revision') => pickNumber(row, name) ?? 0;

/** The way to an outside platform. What its user is known by there is never told. */
export const toConnection = (row: Row) => ({
  ...textsOf(row, 'id', 'name', 'provider', 'status'),
  boundAgents: pickNumber(row, 'boundAgents') ?? 0,
  baseUrl: pickText(row, 'baseUrl'),
  lastVerifiedAt: pickText(row, 'lastVerifiedAt'),
  revision: revisionOf(row),
});

/** What an agent calls on its platform. */
export function toBinding(row: Row) {
  const agent = recordOrEmpty(row.agent);
  return {
    isConfigured: isSet(row, 'configured'),
    ...textsOf(row, 'connectionId', 'resourceType', 'resourceId', 'versionPolicy', 'externalVersion', 'outputField'),
    inputs: readList(row.inputs).map(recordOrEmpty).map(toInputField),
    executionType: pickText(agent, 'executionType'),
    agentRevision: revisionOf(agent),
  };
}

const toInputField = (row: Row): ServiceInputField => ({
  ...textsOf(row, 'name', 'label', 'type'),
  required: isSet(row, 'required'),
  // Taken as they were typed, blanks included: so they are known to the platform.
  options: readList(row.options).map(String),
});

export const toTestRun = (row: Row) => ({
  ...textsOf(row, 'id', 'bindingId', 'state', 'errorCode'),
  cost: row.costJson,
  result: textOr(row.result),
});

/** Where an agent's service is shown outside. */
export const toDistribution = (row: Row) => ({
  channels: channelsOf(row.externalChannels),
  isConfirmed: isYes(row, 'externalRightsConfirmed'),
  blockedChannels: channelsOf(row.blockedExternalChannels),
  reviewRevision: revisionOf(row, 'listingReviewRevision'),
});

/** An outside assistant that may act for the user here. */
export const toInstallation = (row: Row) => ({
  ...textsOf(row, 'id', 'channel', 'status', 'expiresAt', 'lastUsedAt'),
  version: revisionOf(row, 'version'),
  intents: readList(row)
    .map(recordOrEmpty)
    .map((intent) => ({ id: pickText(intent, 'id'), status: pickText(intent, 'status'), orderId: pickText(intent, 'orderId') })),
});

/** What an outside assistant is known by. The service tells it once. */
export const toCredential = (row: Row) => ({ id: pickText(row, 'id'), credential: pickText(row, 'credential') });

/** An order that an outside assistant has prepared. */
export function toIntent(row: Row) {
  const { requirement, inputs } = recordOrEmpty(row.intent);
  return {
    ...textsOf(row, 'channel', 'status', 'expiresAt'),
    isExpired: isYes(row, 'expired'),
    listingId: pickText(row, 'listingId'),
    orderId: pickText(row, 'orderId'),
    requirement: textOr(requirement),
    inputs: (asRecord(inputs) ?? {}) as InputValues,
  };
}
