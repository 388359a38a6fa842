import type { AgencyApplicationBody, AgencyProvince } from '#web/features/agency/agencyApi.ts';
import { asRecord } from '#web/shared/api/answerReaders.ts';
import { toMainlandMobile } from '#web/shared/format/mainlandMobile.ts';

/** As it is typed: what is absent in the body is empty here. */
export type ApplicationForm = { readonly [Name in keyof AgencyApplicationBody]: NonNullable<AgencyApplicationBody[Name]> };

const blankForm: ApplicationForm = {
  contactName: '',
  contactPhone: '',
  provinceCode: '',
  subjectType: 'personal',
  companyName: '',
  wechat: '',
  intro: '',
};

export const subjectLabels = { personal: '个人', company: '企业' };

/** The first of these that is a whole number to call. Elsewhere its middle may be hidden. */
export const knownMobile = (...texts: readonly string[]): string => texts.map(toMainlandMobile).find(isMobile) ?? '';

/** What was typed before the page was left. A phone number that nobody has touched is that of the account. */
export function restoreForm(kept: string | undefined, mobile: string): ApplicationForm {
  const typed = kept ? asRecord(JSON.parse(kept)) : undefined;
  return { ...blankForm, contactPhone: mobile, ...typed };
}

interface Rule {
  readonly isValid: (form: ApplicationForm, provinces: readonly AgencyProvince[]) => boolean;
  readonly fault: string;
}

const isMobile = (text: string) => /^1[3-9]\d{9}$/.test(text);
const hasLength = (text: string, least: number, most: number) => text.trim().length >= least && text.trim().length <= most;

const rules = {
  contactName: { isValid: ({ contactName }) => hasLength(contactName, 2, 32), fault: '请填写联系人姓名（2-32 个字）' },
  contactPhone: { isValid: ({ contactPhone }) => isMobile(contactPhone), fault: '请填写 11 位手机号' },
  provinceCode: {
    isValid: ({ provinceCode }, provinces) => provinces.some(({ code }) => code === provinceCode),
    fault: '请选择意向省份',
  },
  companyName: {
    isValid: ({ subjectType, companyName }) => subjectType !== 'company' || hasLength(companyName, 2, 128),
    fault: '选择企业主体时需填写企业名称（2-128 个字）',
  },
} satisfies Record<string, Rule>;

/** What keeps the application from being sent, field by field. */
export const faultsOf = (form: ApplicationForm, provinces: readonly AgencyProvince[]): ReadonlyMap<string, string> =>
  new Map(
    Object.entries<Rule>(rules)
      .filter(([, { isValid }]) => !isValid(form, provinces))
      .map(([field, { fault }]) => [field, fault]),
  );

export const applicationBody = (form: ApplicationForm): AgencyApplicationBody => ({
  contactName: form.contactName.trim(),
  contactPhone: form.contactPhone,
  provinceCode: form.provinceCode,
  subjectType: form.subjectType,
  companyName: form.subjectType === 'company' ? form.companyName.trim() : undefined,
  wechat: form.wechat.trim() || undefined,
  intro: form.intro.trim() || undefined,
});
