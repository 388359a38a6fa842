import { asRecord, isSet, pickNumber, pickText, type Row, recordOrEmpty, rowsOf, textsOf } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, idOrEmpty } from '#web/shared/api/businessId.ts';
import { isSafeIntegerAtLeast, mostEvidenceFiles, serviceCaseEvidencePath, validServiceRecordId } from './serviceOrderIds.ts';

export type ServiceOrder = Readonly<ReturnType<typeof toServiceOrder>>;
export type ServiceOrderDeliveries = Readonly<ReturnType<typeof toDeliveries>>;
export type ServiceDelivery = ServiceOrderDeliveries['list'][number];
export type ServiceOrderExecutions = Readonly<ReturnType<typeof toExecutions>>;
export type ServiceExecution = ServiceOrderExecutions['list'][number];
export type ServiceOrderRevisions = Readonly<ReturnType<typeof normalizeServiceOrderRevisions>>;
export type ServiceOrderCases = Readonly<ReturnType<typeof normalizeServiceOrderCases>>;
export type ServiceCase = ServiceOrderCases['list'][number];
export type ServiceCaseEvidence = Readonly<ReturnType<typeof normalizeCaseEvidence>>;
export type EvidenceFile = ServiceCaseEvidence['files'][number];
export type OrderWriteReceipt = Readonly<ReturnType<typeof toReceipt>>;

const countOf = (value: unknown, least = 0) => (isSafeIntegerAtLeast(value, least) ? value : undefined);
/** The purchase of an agent's service. Its times are seconds; texts that it does not have are empty. */
export function toServiceOrder(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    id: idOrEmpty(row.id),
    /** What a write is based on. The service refuses one that is based on an older version. */
    version: countOf(row.version) ?? -1,
    status: pickText(row, 'status'),
    closeReason: pickText(row, 'closeReason'),
    closeNote: pickText(row, 'closeNote'),
    buyerUserId: pickText(row, 'buyerUserId'),
    sellerUserId: pickText(row, 'sellerUserId'),
    listingId: pickText(row, 'listingId'),
    title: pickText(row, 'title'),
    requirement: pickText(row, 'requirement'),
    executionType: pickText(row, 'executionType'),
    externalInputs: recordOrEmpty(row.externalInputs),
    quotes: rowsOf(row.quotes).map(toQuote),
    quoteVersion: pickNumber(row, 'quoteVersion'),
    quoteAmount: pickText(row, 'quoteAmount'),
    quoteDeadlineAt: pickNumber(row, 'quoteDeadlineAt'),
    paymentDeadlineAt: pickNumber(row, 'paymentDeadlineAt'),
    isConfirmed: asRecord(row.frozenSnapshot) !== undefined,
    confirmedAt: pickNumber(recordOrEmpty(row.frozenSnapshot), 'confirmedAt'),
    isPaid: row.paymentVerified === true,
    ...textsOf(row, 'refundStatus', 'disputeStatus', 'settlementStatus'),
  };
}

const toQuote = (row: Row) => ({
  quoteVersion: pickNumber(row, 'quoteVersion') ?? 0,
  amount: pickText(row, 'amount'),
  validUntil: pickNumber(row, 'validUntil') ?? 0,
  deliveryDays: pickNumber(row, 'deliveryDays') ?? 0,
  includedRevisions: pickNumber(row, 'includedRevisions') ?? 0,
  acceptanceCriteria: pickText(row, 'acceptanceCriteria'),
});

export function toDeliveries(answer: unknown) {
  const row = recordOrEmpty(answer);
  check(Array.isArray(row.list), '交付记录暂不可用，请重试');
  return {
    serviceOrderId: pickText(row, 'serviceOrderId'),
    orderVersion: countOf(row.orderVersion),
    /** 0 before any delivery. */
    latestVersion: countOf(row.latestDeliveryVersion),
    isAvailable: row.deliveryAvailable === true,
    list: rowsOf(answer).map((delivery) => ({
      id: idOrEmpty(delivery.deliveryId),
      version: pickNumber(delivery, 'deliveryVersion') ?? 0,
      status: pickText(delivery, 'status'),
      summary: pickText(delivery, 'summary'),
      files: rowsOf(delivery.files).map((file) => ({ index: pickNumber(file, 'index') ?? -1, name: pickText(file, 'name') })),
      acceptanceId: idOrEmpty(delivery.acceptanceId),
      acceptedAt: pickText(delivery, 'acceptedAt'),
      autoAcceptAt: pickNumber(delivery, 'autoAcceptAt'),
      aiContentLabel: pickText(delivery, 'aiContentLabel'),
    })),
  };
}

/** What the seller's agent has done for the order, the newest run first. */
export function toExecutions(answer: unknown) {
  const row = recordOrEmpty(answer);
  // Without its history an order would look as if nobody had begun.
  check(Array.isArray(row.list), '执行记录暂不可用，请重试');
  return {
    serviceOrderId: pickText(row, 'serviceOrderId'),
    isAvailable: row.executionAvailable === true,
    list: rowsOf(answer).map((run) => ({
      id: pickText(run, 'executionId'),
      attempt: pickNumber(run, 'attempt') ?? 0,
      /** How often this attempt was started; after three it stays failed. */
      technicalAttempt: pickNumber(run, 'technicalAttempt', 'attempt') ?? 0,
      ...textsOf(run, 'status', 'result', 'createTime', 'updateTime'),
    })),
  };
}

export const toArtifacts = (answer: unknown) =>
  rowsOf(answer).map((row) => ({ attachmentId: pickText(row, 'attachmentId'), name: pickText(row, 'name') }));

/** The answer to a write. Each write says for itself what its answer must hold. */
export function toReceipt(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    orderVersion: countOf(row.orderVersion),
    status: pickText(row, 'status'),
    type: pickText(row, 'type'),
    charged: row.charged,
    settled: row.settled,
    refunded: row.refunded,
    revisionId: idOrEmpty(row.revisionId),
    round: countOf(row.round),
    executionId: idOrEmpty(row.executionId),
    attempt: countOf(row.attempt),
    technicalAttempt: countOf(row.technicalAttempt),
    deliveryId: idOrEmpty(row.deliveryId),
    deliveryVersion: countOf(row.deliveryVersion),
    acceptanceId: idOrEmpty(row.acceptanceId),
    caseId: idOrEmpty(row.caseId),
  };
}

/** A record that contradicts itself is not shown at all: decisions about money rest on it. */
function check(isSound: unknown, fault: string): asserts isSound {
  if (!isSound) throw new Error(fault);
}
const isTextOf = (value: unknown, least: number, most: number): value is string =>
  typeof value === 'string' && value.length >= least && value.length <= most;

const mostRounds = 100;
const revisionStatuses = ['requested', 'started', 'delivered'];

export function normalizeServiceOrderRevisions(answer: unknown) {
  const row = recordOrEmpty(answer);
  check(typeof row.revisionAvailable === 'boolean' && Array.isArray(row.list), '修订记录暂不可用');
  const quota = quotaOf(row);
  check(quota.usedRevisions === row.list.length, '修订次数与历史不一致');
  const list = rowsOf(row.list)
    .map(toRevision)
    .sort((one, other) => other.round - one.round);
  const isRepeated = new Set(list.map(({ id }) => id)).size < list.length || new Set(list.map(({ round }) => round)).size < list.length;
  check(!isRepeated, '修订记录重复');
  const isInOrder = list.every(({ round, status }, at) => round === list.length - at && (at === 0 || status === 'delivered'));
  check(isInOrder, '修订轮次状态矛盾');
  return { isAvailable: row.revisionAvailable, ...quota, list };
}

/** How many revisions are part of the price. Until that is fixed there are no numbers. */
function quotaOf({ includedRevisions = null, usedRevisions, remainingRevisions = null }: Row) {
  if (includedRevisions === null && remainingRevisions === null && usedRevisions === 0) return { usedRevisions };
  const counts = [includedRevisions, usedRevisions, remainingRevisions].map((count) => countOf(count) ?? -1);
  const [included = -1, used = -1, remaining = -1] = counts;
  check(counts.every((count) => count >= 0 && count <= mostRounds) && used + remaining === included, '修订额度未确认');
  return { includedRevisions: included, usedRevisions: used, remainingRevisions: remaining };
}

function toRevision({ revisionId, round, deliveryVersion, deliveryId, instruction, status, executionId = null }: Row) {
  const isSound =
    isSafeIntegerAtLeast(round, 1) &&
    round <= mostRounds &&
    isSafeIntegerAtLeast(deliveryVersion, 1) &&
    isTextOf(instruction, 1, 6000) &&
    instruction.trim() !== '' &&
    revisionStatuses.includes(String(status));
  check(isSound, '修订记录无效');
  check((status === 'requested') === (executionId === null), '修订执行关联未确认');
  return {
    id: validServiceRecordId(revisionId),
    round,
    deliveryVersion,
    deliveryId: validServiceRecordId(deliveryId),
    instruction,
    status: String(status) as 'requested' | 'started' | 'delivered',
    executionId: executionId === null ? ('' as const) : validServiceRecordId(executionId),
  };
}

export type CaseKind = 'refund' | 'dispute';
const isCaseKind = (value: unknown): value is CaseKind => value === 'refund' || value === 'dispute';

export function normalizeServiceOrderCases(answer: unknown) {
  const row = recordOrEmpty(answer);
  check(typeof row.caseAvailable === 'boolean' && Array.isArray(row.list) && Array.isArray(row.events), '申请记录未确认');
  const list = rowsOf(row.list).map(toCase);
  const isSound = new Set(list.map(({ id }) => id)).size === list.length && list.filter(({ status }) => status === 'open').length <= 1;
  check(isSound, '申请记录状态矛盾');
  const events = rowsOf(row.events).map((event) => {
    const { type, reason } = event;
    const caseId = pickText(event, 'caseId');
    check(typeof type === 'string' && typeof reason === 'string' && list.some(({ id }) => id === caseId), '申请事件记录无效');
    return { caseId, type, reason, actorUserId: validServiceRecordId(event.actorUserId), createTime: pickText(event, 'createTime') };
  });
  return {
    isAvailable: row.caseAvailable,
    /** The buyer may open a dispute although the seller's revision has not ended. */
    mayDisputeStalled: isSet(row, 'stalledRevisionDispute'),
    stallHours: pickNumber(row, 'revisionStallHours') ?? 72,
    list,
    events,
  };
}

function toCase({ deliveryId = null, ...row }: Row) {
  const { type, status, reason, deliveryVersion } = row;
  const isSound =
    isCaseKind(type) &&
    typeof status === 'string' &&
    isTextOf(reason, 4, 500) &&
    isSafeIntegerAtLeast(deliveryVersion) &&
    (deliveryVersion === 0) === (deliveryId === null);
  check(isSound, '申请记录格式无效');
  return {
    id: validServiceRecordId(row.caseId),
    type,
    /** `open`, `withdrawn` or `resolved`. */
    status,
    reason,
    deliveryVersion,
    /** Empty for a case that was opened before any delivery. */
    deliveryId: deliveryId === null ? ('' as const) : validServiceRecordId(deliveryId),
    actorUserId: validServiceRecordId(row.actorUserId),
    createTime: pickText(row, 'createTime'),
  };
}

export const largestEvidenceFile = 20 * 1024 * 1024;
const largestEvidence = 50 * 1024 * 1024;

/** What was frozen when the case was opened. It must speak of this very case. */
export function normalizeCaseEvidence(answer: unknown, orderId: BusinessId, ofCase: ServiceCase) {
  const { deliveryId = null, ...row } = recordOrEmpty(answer);
  const { summary, files } = row;
  const isOfCase =
    asRecord(answer) !== undefined &&
    validServiceRecordId(row.caseId) === ofCase.id &&
    validServiceRecordId(row.serviceOrderId) === orderId &&
    row.type === ofCase.type &&
    row.status === ofCase.status &&
    row.deliveryVersion === ofCase.deliveryVersion &&
    (deliveryId === null ? '' : validServiceRecordId(deliveryId)) === ofCase.deliveryId &&
    isTextOf(summary, 0, 6000) &&
    Array.isArray(files) &&
    files.length <= mostEvidenceFiles;
  check(isOfCase, '案件证据与申请绑定不一致');
  const list = rowsOf(files).map((file, at) => toEvidenceFile(file, serviceCaseEvidencePath(orderId, ofCase.id, at), at));
  check(list.reduce((sum, { byteSize }) => sum + byteSize, 0) <= largestEvidence, '证据文件总量无效');
  const isWithoutDelivery = ofCase.type === 'refund' && summary === '' && list.length === 0;
  check(ofCase.deliveryVersion > 0 || isWithoutDelivery, '未交付案件证据不一致');
  return { caseId: ofCase.id, deliveryVersion: ofCase.deliveryVersion, summary, files: list };
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they would break the name that the file is saved under
const unsafeInNames = /[\\/:\u0000-\u001f]/;
// biome-ignore lint/suspicious/noControlCharactersInRegex: no type has any
const controlCharacters = /[\u0000-\u001f]/;

function toEvidenceFile({ index, name, mimeType, byteSize, sha256, downloadPath }: Row, path: string, at: number) {
  const isSound =
    index === at &&
    isTextOf(name, 1, 180) &&
    name.trim() !== '' &&
    !unsafeInNames.test(name) &&
    isTextOf(mimeType, 1, 128) &&
    mimeType.trim() !== '' &&
    !controlCharacters.test(mimeType) &&
    isSafeIntegerAtLeast(byteSize, 1) &&
    byteSize <= largestEvidenceFile &&
    isTextOf(sha256, 64, 64) &&
    /^[\da-f]+$/.test(sha256) &&
    downloadPath === path;
  check(isSound, '冻结文件信息无效');
  return { index: at, name, mimeType, byteSize, sha256 };
}
