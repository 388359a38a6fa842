import { conversationIn, fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import { isSet, pickNumber, pickText, type Row, readEach, recordOrEmpty, textsOf } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { type BusinessId, idOrEmpty } from '#web/shared/api/businessId.ts';
import { parseJsonKeepingLongIds } from '#web/shared/api/longIds.ts';

export type FdeDirectory = ReturnType<typeof toDirectory>;
export type FdeProvider = ReturnType<typeof toProvider>;
export type FdeClient = ReturnType<typeof toClient>;
export type FdeProject = ReturnType<typeof toProject>;

/** Who offers the cloud FDE, whom the user works with already, and on what. */
export const directoryApi = {
  getDirectory: (signal?: AbortSignal) => fdeApi.read('/directory', { signal }).then(toDirectory),
  /** Opens the user's conversation with a provider. Gives its id. */
  openConversation: (providerId: BusinessId, requestId: string) =>
    fdeApi.write(`/directory/providers/${pathPart(providerId)}/conversation`, { requestId }).then(conversationIn),
};

function toDirectory(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    market: readEach(toProvider)(row.market),
    mine: readEach(toProvider)(row.mine),
    projects: readEach(toProject)(row.projects),
    clients: readEach(toClient)(row.clients),
  };
}

const toClient = (row: Row) => ({
  ...textsOf(row, 'name', 'avatarUrl', 'conversationId'),
  projectCount: pickNumber(row, 'projectCount') ?? 0,
  /** Made up by the service, to show how it works. */
  isDemo: isSet(row, 'demo'),
});

const toProvider = (row: Row) => ({
  ...toClient(row),
  userId: idOrEmpty(row.userId),
  ...textsOf(row, 'headline', 'introduction', 'serviceScope'),
  tags: textsIn(row.tagsJson),
});

function textsIn(value: unknown): readonly string[] {
  const list = parseJsonKeepingLongIds(value);
  return Array.isArray(list) ? list.filter((item) => typeof item === 'string') : [];
}

const toProject = (row: Row) => ({
  caseId: idOrEmpty(row.caseId),
  ...textsOf(row, 'title', 'state', 'providerName', 'deliverables', 'description', 'conversationId'),
  isProvider: pickText(row, 'viewerRole') === 'provider',
  isDemo: isSet(row, 'demo'),
});
