import type { healthApi } from '#web/features/health/healthApi.ts';
import type { EmergencyContact, EmergencyReachLog, RiskAlertView } from '#web/features/health/healthRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { parseServiceTime, timeText } from '#web/shared/format/serviceTime.ts';

/** Whose alert it is: the user's own, or that of somebody who has named the user as a contact. */
export type AlertRole = 'wearer' | 'contact';

const alarmCodes = ['HEALTH_SOS', 'HEALTH_HEART_PAUSE'];

/** Whether the watch has called for help. Other alerts end without anybody's word. */
export const isAlarm = ({ riskCode }: RiskAlertView): boolean => alarmCodes.includes(riskCode.trim());

export const hasEnded = ({ status }: RiskAlertView): boolean => status === 'resolved';

export const mayConfirm = (view: RiskAlertView, role: AlertRole): boolean =>
  view.canConfirm && !hasEnded(view) && (role === 'contact' || isAlarm(view));

export const alertStateText = (view: RiskAlertView): string =>
  hasEnded(view) ? `已确认安全 · ${timeText(view.resolvedAt)}` : '告警中，待确认安全';

/**
 * The alert does not say whose it is, but the user's own ones can be listed, the newest first. So the search ends where only older ones
 * would follow.
 */
export async function resolveAlertRole(
  alertId: BusinessId,
  readPage: typeof healthApi.myRiskEvents,
  pageSize = 100,
  mostPages = 20,
): Promise<AlertRole> {
  for (let pageNo = 1; pageNo <= mostPages; pageNo += 1) {
    const { ids, total = Number.POSITIVE_INFINITY } = await readPage(pageNo, pageSize);
    if (ids.includes(alertId)) return 'wearer';
    const known = ids.filter((id) => id !== '');
    const isLast = ids.length < pageSize || known.length === 0 || pageNo * pageSize >= total;
    if (isLast || known.some((id) => BigInt(id) < BigInt(alertId))) return 'contact';
  }
  return 'contact';
}

/** Whether the service says that the alert is none of the user's business. Any other failure says nothing about the alert. */
export const isDenial = (failure: unknown): boolean =>
  failure instanceof RequestError &&
  failure.code !== undefined &&
  ([403, 404].includes(failure.code) || /不存在|无权|不是/.test(failure.message));

/** Who is told, in their order. */
export const enabledContacts = (contacts: readonly EmergencyContact[]): readonly EmergencyContact[] =>
  contacts.filter(({ status }) => status !== 0).toSorted((one, other) => rankOf(one) - rankOf(other));

const rankOf = ({ priority = Number.MAX_SAFE_INTEGER }: EmergencyContact) => priority;

/** Within this time an alarm has reached everybody. What comes later tells of another one. */
const tellingMs = 3_600_000;
/** Some times of the service end with the minute. */
const minuteMs = 60_000;

/**
 * The record that a contact was told of an alarm. There is none for whoever was added after it, and for a number that was changed: the list
 * is the one of today.
 */
export const recordOfTelling = (logs: readonly EmergencyReachLog[], { contactName, contactPhone }: EmergencyContact, occurredAt: string) =>
  logs.find((log) => {
    const delay = parseServiceTime(log.createTime) - parseServiceTime(occurredAt);
    const isOfAlarm = delay > -minuteMs && delay < tellingMs;
    return isOfAlarm && log.reachStatus === 'sent' && log.contactName === contactName && isMaskOf(log.contactPhoneMasked, contactPhone);
  });

function isMaskOf(masked: string, phone: string): boolean {
  const [start = '', end = ''] = masked.split(/\*+/);
  return phone.startsWith(start) && phone.endsWith(end);
}

/** The link that calls a number; undefined for what is none. */
export function callLink(phone: string): string | undefined {
  const number = phone.trim();
  return /^[+\d][\d\s-]{4,}$/.test(number) ? `tel:${number.replace(/[\s-]/g, '')}` : undefined;
}

/** A mobile number in the groups in which it is read out and dialled. */
export const spokenPhone = (phone: string): string => phone.trim().replace(/^(1\d{2})(\d{4})(\d{4})$/, '$1 $2 $3');
