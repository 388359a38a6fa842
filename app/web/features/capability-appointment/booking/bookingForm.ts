import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

export const serviceModes = { online: '线上服务', offline: '线下服务' };

/** What the requester fills in, as it was typed. */
export interface BookingForm {
  readonly contactName: string;
  readonly contactMobile: string;
  /** To the minute, as its field writes it. */
  readonly expectedTime: string;
  readonly serviceMode: keyof typeof serviceModes;
  readonly message: string;
}

export const toBookingForm = (row: Row): BookingForm => ({
  contactName: pickText(row, 'contactName'),
  contactMobile: pickText(row, 'contactMobile'),
  expectedTime: pickText(row, 'expectedTime'),
  serviceMode: row.serviceMode === 'offline' ? 'offline' : 'online',
  message: pickText(row, 'message'),
});

const gaps: readonly (readonly [isGap: (form: BookingForm) => boolean, text: string])[] = [
  [({ contactName }) => !contactName.trim(), '请填写联系人'],
  [({ contactMobile }) => contactMobile.trim().length < 6, '请填写联系电话，至少 6 位'],
  [({ expectedTime }) => !expectedTime.trim(), '请选择期望服务时间'],
];

/** What is still to be filled in; empty when nothing is. */
export const missingIn = (form: BookingForm): string => gaps.find(([isGap]) => isGap(form))?.[1] ?? '';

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
