import type { EmergencyContactBody } from '#web/features/health/healthApi.ts';
import type { EmergencyContact } from '#web/features/health/healthRecords.ts';

/** As it is typed. */
export type ContactForm = Readonly<typeof blankContact>;

/** Somebody new has no id yet. */
export const blankContact = { id: '', contactName: '', contactPhone: '', relationship: '', priority: '', isEnabled: true };

/** Whoever is added comes after all others. */
export const newContact = (contacts: readonly EmergencyContact[]): ContactForm => ({
  ...blankContact,
  priority: String(contacts.length + 1),
});

export const formOf = ({ id, contactName, contactPhone, relationship, priority, status }: EmergencyContact): ContactForm => ({
  id,
  contactName,
  contactPhone,
  relationship,
  priority: String(priority ?? 1),
  isEnabled: status === 1,
});

/** Whether somebody new has become a contact although no answer said so. */
export const isListed = (contacts: readonly EmergencyContact[], typed: ContactForm): boolean =>
  !typed.id && contacts.some(({ id, contactPhone }) => id && contactPhone === typed.contactPhone.trim());

export interface ContactFault {
  readonly field: keyof ContactForm;
  readonly text: string;
}

const unusable = '请填写有效号码、最多32字关系与1–100优先级';
const rules: readonly (readonly [field: keyof ContactForm, text: string, isKept: (body: EmergencyContactBody) => boolean])[] = [
  ['contactName', '联系人姓名不能为空', ({ contactName }) => contactName !== ''],
  ['contactPhone', unusable, ({ contactPhone }) => /^\+?\d{5,20}$/.test(contactPhone)],
  ['contactName', unusable, ({ contactName }) => contactName.length <= 64],
  ['relationship', unusable, ({ relationship = '' }) => relationship.length <= 32],
  ['priority', unusable, ({ priority }) => Number.isInteger(priority) && priority >= 1 && priority <= 100],
];

/** What has to be put right first. */
export function contactFault(form: ContactForm): ContactFault | undefined {
  const body = contactBody(form);
  const [field, text] = rules.find(([, , isKept]) => !isKept(body)) ?? [];
  return field && text ? { field, text } : undefined;
}

export const contactBody = ({ contactName, contactPhone, relationship, priority, isEnabled }: ContactForm): EmergencyContactBody => ({
  contactName: contactName.trim(),
  contactPhone: contactPhone.trim(),
  relationship: relationship.trim() || undefined,
  // Only now: while it is being typed an empty field must stay empty.
  priority: Number(priority) || 1,
  status: isEnabled ? 1 : 0,
});
