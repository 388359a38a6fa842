import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { serviceNow } from '#web/shared/api/serviceClock.ts';
import { formatBeijingTime } from '#web/shared/format/serviceTime.ts';

export const serviceModes = { online: '线上服务', offline: '线下服务' };

/** What the requester fills in, as it was typed. */
export type BookingForm = Readonly<ReturnType<typeof toBookingForm>>;

export const toBookingForm = (row: Row) => ({
  contactName: pickText(row, 'contactName'),
  contactMobile: pickText(row, 'contactMobile'),
  /** To the minute, as its field writes it. */
  expectedTime: pickText(row, 'expectedTime'),
  serviceMode: row.serviceMode === 'offline' ? ('offline' as const) : ('online' as const),
  message: pickText(row, 'message'),
});

const gaps: readonly (readonly [field: keyof BookingForm, least: number, text: string])[] = [
  ['contactName', 1, '请填写联系人'],
  ['contactMobile', 6, '请填写联系电话，至少 6 位'],
  ['expectedTime', 1, '请选择期望服务时间'],
];

/** The first field that is still to be filled in. */
export function gapIn(form: BookingForm): { readonly field: keyof BookingForm; readonly text: string } | undefined {
  const gap = gaps.find(([field, least]) => form[field].trim().length < least);
  if (gap) return { field: gap[0], text: gap[2] };
  // Today always counts: who wants it at once says so by the minute that has just gone by.
  const today = formatBeijingTime(new Date(serviceNow())).slice(0, 10);
  return form.expectedTime < today ? { field: 'expectedTime', text: '期望服务时间已经过去，请重新选择' } : undefined;
}

/** A booking as the service takes it. Two that read the same are the same one. */
export const bookingBody = (capabilityId: BusinessId, packageId: BusinessId | '', form: BookingForm) => ({
  capabilityId,
  servicePackageId: packageId || undefined,
  contactName: form.contactName.trim(),
  contactMobile: form.contactMobile.trim(),
  expectedTime: form.expectedTime.trim(),
  serviceMode: form.serviceMode,
  message: form.message.trim() || undefined,
});
