import type { BusinessId } from '#web/shared/api/businessId.ts';

/** What the two sides type and choose on the workbench. It stays until it has been sent. */
export const blankInputs = {
  deliveryNote: '',
  versionNote: '',
  /** One address a line. */
  attachments: '',
  verification: '',
  supplement: '',
  /** The delivery that the requester says to have looked through. A newer one has to be looked through again. */
  checkedVersion: undefined as number | undefined,
  rating: 5,
  review: '',

  rejectCode: '',
  rejectReason: '',
  newTime: '',
  rescheduleReason: '',
  rescheduleRefusal: '',
  cancelReason: '',
  overdueNote: '',
  terminateCode: '',
  terminateReason: '',
  refundAmount: '',
  refundReason: '',
  refundRefusal: '',
  mockReason: '',
  /** Whether the user has agreed to what the open dialog does. */
  isAgreed: false,
  /** The refund proposal whose amounts the user says to have looked through. Another one has to be looked through again. */
  checkedProposal: undefined as { readonly id: BusinessId } | undefined,

  friendIds: [] as readonly BusinessId[],
  /** Ids of further people, between commas or blanks. */
  typedIds: '',
};
export type WorkbenchInputs = Readonly<typeof blankInputs>;

/** The chosen friends, then whoever was typed, each once. */
export function inviteesIn({ friendIds, typedIds }: WorkbenchInputs): readonly BusinessId[] {
  const typed = typedIds.split(/[\s,，]+/).filter((id) => /^\d+$/.test(id));
  return [...new Set([...friendIds, ...typed])];
}

export const shortestReason = 5;

/** Fails with what is missing, as do the others. */
export function expectReason(typed: string, missing: string): string {
  const reason = typed.trim();
  if (reason.length < shortestReason) throw new Error(missing);
  return reason;
}

export function expectText(typed: string, missing: string): string {
  if (!typed.trim()) throw new Error(missing);
  return typed.trim();
}

export function expectAgreement(isAgreed: boolean, missing: string): void {
  if (!isAgreed) throw new Error(missing);
}
