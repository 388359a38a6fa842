import { type DynamicChip, type PublishReadiness, toDynamicChips, toPublishReadiness } from '#web/features/ai-publish/publishGuidance.ts';
import { asRecord, isSet, pickFlag, pickNumber, pickText, type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import type { TurnOutcome } from '#web/shared/api/assistantTurn.ts';

/** The conversation in which an account writes a capability card with its service package. Texts that it does not have are empty. */
export type CapabilityPublishSession = Readonly<ReturnType<typeof toCapabilitySession>>;
export type CapabilityMessage = CapabilityPublishSession['messages'][number];
/** How the platform's reviewers have judged a card, or its package. */
export type ReviewedObject = Readonly<ReturnType<typeof toReviewedObject>>;

export function toCapabilitySession(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    sessionId: conversationSessionId(row),
    /** Goes back with each write as it came. */
    publishRevision: typeof row.publishRevision === 'number' ? row.publishRevision : pickText(row, 'publishRevision'),
    /** Empty until the first save makes a card of it. */
    capabilityId: pickText(row, 'capabilityId'),
    /** Absent where the service leaves it to the reviews. */
    capabilityEditable: pickFlag(row, 'capabilityEditable'),
    servicePackageEditable: pickFlag(row, 'servicePackageEditable'),
    editScope: pickText(row, 'editScope'),
    /** `draft_saved`, `submitted`, `abandoned` or another word without a rule. */
    status: pickText(row, 'status'),
    updateTime: pickText(row, 'updateTime'),
    /** As it is stored, with what this client does not know. */
    snapshot: recordOrEmpty(row.snapshot),
    messages: readList(row.messages).map(recordOrEmpty).map(toMessage),
    ...guidanceIn(row.analysis),
    missingFields: readList(row.missingFields).map(String),
    nextQuestion: pickText(row, 'nextQuestion'),
  };
}

function toMessage(row: Row, at: number) {
  const extracted = recordOrEmpty(row.extractedFields);
  const { nameOptions, tagOptions } = recordOrEmpty(extracted.suggestions);
  return {
    id: pickText(row, 'id', 'sequenceNo') || String(at),
    role: pickText(row, 'messageRole', 'role').toLowerCase() === 'user' ? ('user' as const) : ('assistant' as const),
    content: typeof row.content === 'string' ? row.content : '',
    ...guidanceIn(extracted),
    nameOptions: optionsIn(nameOptions),
    tagOptions: optionsIn(tagOptions),
  };
}

const guidanceIn = (
  value: unknown,
): { readonly dynamicChips: readonly DynamicChip[]; readonly readiness: PublishReadiness | undefined } => {
  const row = recordOrEmpty(value);
  return { dynamicChips: toDynamicChips(row.dynamicChips), readiness: toPublishReadiness(row.readiness) };
};

const optionsIn = (value: unknown): readonly string[] =>
  readList(value)
    .filter((option) => typeof option === 'string' && option.trim() !== '')
    .slice(0, 6)
    .map(String);

export interface CapabilityTurn extends TurnOutcome {
  readonly readiness?: PublishReadiness | undefined;
  /** The conversation after it. */
  readonly conversation?: CapabilityPublishSession | undefined;
}

export const toCapabilityTurn = ({ status, errorMessage = '', readiness, conversation }: TurnOutcome): CapabilityTurn => ({
  status,
  errorMessage,
  readiness: toPublishReadiness(readiness),
  conversation: asRecord(conversation) && toCapabilitySession(conversation),
});

/** Reads cards and packages alike. */
export function toReviewedObject(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    id: pickText(row, 'id'),
    /** Only a package names the card that it belongs to. */
    capabilityId: pickText(row, 'capabilityId'),
    /** Of a card 5 is listed, of a package 1 is active. */
    status: pickNumber(row, 'status') ?? 0,
    reviewStatus: pickNumber(row, 'reviewStatus') ?? 0,
    /** Whether its approval is proven. */
    reviewVerified: isSet(row, 'reviewVerified'),
    rejectReason: pickText(row, 'rejectReason'),
    reviewHistory: readList(row.reviewHistory).map(recordOrEmpty).map(toPastReview),
  };
}

const toPastReview = (row: Row) => ({
  id: pickText(row, 'id'),
  submitNo: pickText(row, 'submitNo'),
  reviewStatus: pickNumber(row, 'reviewStatus') ?? 0,
  rejectReason: pickText(row, 'rejectReason'),
});

const conversationSessionId = (row: Row): string => pickText(row, 'sessionId', 'id');

/** What the assistant says beside its words: quick answers, and how the draft would fare in its review. The newest counts. */
export function guidanceOf({ dynamicChips, readiness, messages }: CapabilityPublishSession) {
  const chips = dynamicChips.length > 0 ? dynamicChips : messages.findLast((message) => message.dynamicChips.length > 0)?.dynamicChips;
  return { chips: chips ?? [], readiness: readiness ?? messages.findLast((message) => message.readiness)?.readiness };
}

export const hasUserMessage = ({ messages }: CapabilityPublishSession): boolean =>
  messages.some(({ role, content }) => role === 'user' && content.trim() !== '');

const writtenTexts = ['capabilityName', 'capabilityDesc', 'referencePrice', 'availableTimeText'];
const writtenParts = ['servicePackage', 'composition', 'llmProfile'];

/** Whether there is anything in it to go on with. */
export function capabilityConversationHasContent(session: CapabilityPublishSession | undefined): session is CapabilityPublishSession {
  if (!session?.sessionId) return false;
  const { capabilityId, capabilityEditable, snapshot } = session;
  return (
    capabilityId !== '' ||
    capabilityEditable === false ||
    pickText(snapshot, ...writtenTexts) !== '' ||
    [snapshot.tags, snapshot.media].some((list) => readList(list).length > 0) ||
    writtenParts.some((name) => Object.keys(recordOrEmpty(snapshot[name])).length > 0) ||
    hasUserMessage(session)
  );
}
