import {
  asRecord,
  numbersOf,
  pickFlag,
  pickNumber,
  pickText,
  type Row,
  readEach,
  readPage,
  recordOrEmpty,
  textsOf,
} from '#web/shared/api/answerReaders.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';

/** What the service tells of the user's health. Texts that it leaves out are empty, and so are ids. */

export type HealthAssessment = ReturnType<typeof toAssessment>;
export type HealthPlan = ReturnType<typeof toPlan>;
export type HealthPlanItem = ReturnType<typeof toPlanItem>;
export type HealthCheckinRecord = ReturnType<typeof toCheckin>;
export type HealthReport = ReturnType<typeof toReport>;
export type HealthDevice = ReturnType<typeof toDevice>;
export type DeviceTelemetry = ReturnType<typeof toTelemetry>;
export type PlazaOverview = ReturnType<typeof toPlazaOverview>;
export type PlazaSummary = ReturnType<typeof toPlazaSummary>;
export type EmergencyContact = ReturnType<typeof toEmergencyContact>;
export type EmergencyReachLog = ReturnType<typeof toReachLog>;
export type RiskAlertView = ReturnType<typeof toAlertView>;

export function toAssessment(answer: unknown) {
  const row = recordOrEmpty(answer);
  const todayCompleted = pickFlag(row, 'todayCompleted') ?? false;
  const assessed = todayCompleted ? row : asRecord(row.latestResult);
  return {
    todayCompleted,
    /** That of today, or the one before while there is none. */
    result: assessed && toAssessmentResult(assessed),
    latestAssessmentId: idOrEmpty(row.latestAssessmentId),
  };
}

const toAssessmentResult = (row: Row) => ({
  score: pickNumber(row, 'score'),
  ...textsOf(row, 'level', 'summary'),
  dimensions: readEach((one) => ({ ...textsOf(one, 'key', 'label'), score: pickNumber(one, 'score') }))(row.dimensions),
});

export function toPlan(answer: unknown) {
  const row = recordOrEmpty(answer);
  const items = readEach(toPlanItem)(row.items);
  return {
    /** Empty while there is no plan for today. */
    id: idOrEmpty(row.id),
    planDate: pickText(row, 'planDate', 'date'),
    ...textsOf(row, 'summary', 'status'),
    /** From which assessment the plan came, in words. */
    sourceLabel: pickText(row, 'sourceLabel'),
    completedCount: pickNumber(row, 'completedCount') ?? 0,
    totalCount: pickNumber(row, 'totalCount') ?? items.length,
    sourceAssessmentId: idOrEmpty(row.sourceAssessmentId),
    items,
  };
}

const toPlanItem = (row: Row) => ({
  id: idOrEmpty(row.id),
  key: pickText(row, 'key', 'kind'),
  title: pickText(row, 'title', 'action'),
  description: pickText(row, 'description', 'desc'),
  done: pickFlag(row, 'done') ?? false,
  completedCount: pickNumber(row, 'completedCount') ?? 0,
  targetCount: pickNumber(row, 'targetCount') ?? 1,
});

export const toCheckin = (row: Row) => ({
  id: idOrEmpty(row.id),
  ...textsOf(row, 'createTime', 'checkinNote'),
});

export function toReport(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    reportId: idOrEmpty(row.reportId) || idOrEmpty(row.id),
    ...numbersOf(row, 'score', 'sleepScore', 'stressScore', 'vitalityScore'),
    summary: pickText(row, 'summary', 'summaryLine'),
    createTime: pickText(row, 'createTime'),
    recommendations: readEach((one) => textsOf(one, 'title', 'content'))(row.recommendations),
    sourceCheckinId: idOrEmpty(row.sourceCheckinId),
    /** Not so when there is no such report, or when it is somebody else's. */
    exists: pickFlag(row, 'exists') !== false,
  };
}

export const toDevice = (row: Row) => ({
  id: idOrEmpty(row.id),
  ...textsOf(row, 'deviceCode', 'deviceType', 'deviceLabel', 'wearableMac', 'lastTelemetryAt'),
  // Nothing but the exact value is a consent.
  consentGranted: row.consentGranted === 1,
  /** Undefined where the service does not say. */
  deviceOnline: typeof row.deviceOnline === 'boolean' ? row.deviceOnline : undefined,
});

/** Only what can have been measured: the rest is undefined. */
export function toTelemetry(answer: unknown) {
  const row = recordOrEmpty(recordOrEmpty(answer).telemetry);
  return {
    heartRate: measured(row, 'heartRate'),
    bloodOxygen: measured(row, 'bloodOxygen'),
    stepCount: measured(row, 'stepCount'),
    /** In minutes. */
    sleepTotal: measured(row, 'sleepTotal'),
    receivedAt: pickText(row, 'receivedAt'),
  };
}

function measured(row: Row, name: string): number | undefined {
  // A blank text would be read as 0.
  const value = Number(pickText(row, name) || Number.NaN);
  return Number.isFinite(value) && value >= 0 ? value : undefined;
}

export function toPlazaOverview(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    templates: readEach((one) => textsOf(one, 'code', 'title', 'preview'))(row.templates),
    publishedSummaryCount: pickNumber(row, 'publishedSummaryCount') ?? 0,
    todaySummaryCount: pickNumber(row, 'todaySummaryCount') ?? 0,
    anonymousParticipantCount: pickNumber(row, 'anonymousParticipantCount') ?? 0,
    myPublishedCount: pickNumber(row, 'myPublishedCount') ?? 0,
    /** Names of what is not open yet. */
    notAvailable: Array.isArray(row.notAvailable) ? row.notAvailable.map(String) : [],
  };
}

export const toPlazaSummary = (row: Row) => ({
  summaryId: idOrEmpty(row.summaryId),
  ...textsOf(row, 'anonymousAlias', 'publishedAt', 'title', 'summary'),
  /** "published", or it was revoked. */
  publishStatus: pickText(row, 'publishStatus'),
});

export const toPlazaReceipt = (answer: unknown) => ({
  summaryId: idOrEmpty(recordOrEmpty(answer).summaryId),
  /** The service had taken the same request before. */
  idempotentReplay: pickFlag(recordOrEmpty(answer), 'idempotentReplay') ?? false,
});

export const toEmergencyContact = (row: Row) => ({
  id: idOrEmpty(row.id),
  ...textsOf(row, 'contactName', 'contactPhone', 'relationship'),
  /** The smallest number is told first. */
  priority: pickNumber(row, 'priority'),
  /** 0 for one who is not told. */
  status: pickNumber(row, 'status') ?? 1,
});

export const toReachLog = (row: Row) => ({
  id: idOrEmpty(row.id),
  ...textsOf(row, 'alertText', 'channelText', 'reachStatus', 'reachStatusText', 'contactName', 'contactPhoneMasked', 'createTime'),
  failReason: pickText(row, 'failReason'),
});

/** The ids of one page of the user's own alerts. Without a total nobody knows whether there are more. */
export const toRiskEvents = (answer: unknown) => ({
  ids: readPage((row) => idOrEmpty(row.id))(answer).list,
  total: pickNumber(recordOrEmpty(answer), 'total'),
});

export function toAlertView(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    eventId: idOrEmpty(row.eventId),
    /** "open" or "resolved". */
    status: pickText(row, 'status'),
    canConfirm: pickFlag(row, 'canConfirm') ?? false,
    ...textsOf(row, 'title', 'riskCode', 'summary', 'occurredAt', 'resolvedAt', 'wearerNickname'),
  };
}
