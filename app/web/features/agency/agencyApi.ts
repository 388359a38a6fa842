import { asRecord, isSet, pickText, type Row, readEach, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';

export type AgencyProvince = ReturnType<typeof toProvince>;
export type AgencyApplication = ReturnType<typeof toApplication>;
export type AgencySharingConsent = ReturnType<typeof toSharingConsent>;

/** As it is sent. What the applicant has left empty is absent. */
export interface AgencyApplicationBody {
  readonly contactName: string;
  readonly contactPhone: string;
  readonly provinceCode: string;
  readonly subjectType: 'personal' | 'company';
  readonly companyName: string | undefined;
  readonly wechat: string | undefined;
  readonly intro: string | undefined;
}

const base = '/app-api/vizid/app/agency';
const consent = `${base}/sharing-consent`;

/** The agency of a province: who wants to become it, and who lets it know them. */
export const agencyApi = {
  getProvinces: (signal?: AbortSignal) => httpClient.get(`${base}/provinces`, { signal }).then(toProvinceList),
  getMine: (signal?: AbortSignal) => httpClient.get(`${base}/application/mine`, { signal }).then(toMine),
  submit: (body: AgencyApplicationBody, requestId: string) => httpClient.post(`${base}/application`, { ...body, requestId }),
  getSharing: (signal?: AbortSignal) => httpClient.get(consent, { signal }).then(toSharingConsent),
  acceptSharing: (version: string, requestKey: string) => httpClient.post(`${consent}/accept`, { version, requestKey }),
  declineSharing: (version: string) => httpClient.post(`${consent}/decline`, { version }),
  withdrawSharing: () => httpClient.post(`${consent}/withdraw`, {}),
};

const toProvinceList = (answer: unknown) => readList(answer, 'provinces').map((row) => toProvince(recordOrEmpty(row)));

const toProvince = (row: Row) => ({ code: pickText(row, 'code'), name: pickText(row, 'name') });

function toMine(answer: unknown) {
  const row = recordOrEmpty(answer);
  const current = asRecord(row.current);
  return {
    /** The one that the head office still works on. */
    current: current && toApplication(current),
    history: readEach(toApplication)(row.history),
    accountMobile: pickText(row, 'accountMobile'),
  };
}

const toApplication = (row: Row) => ({
  id: pickText(row, 'id'),
  status: pickText(row, 'status'),
  statusLabel: pickText(row, 'statusLabel'),
  contactName: pickText(row, 'contactName'),
  contactPhone: pickText(row, 'contactPhone'),
  province: pickText(row, 'provinceName', 'provinceCode'),
  subjectType: pickText(row, 'subjectType'),
  companyName: pickText(row, 'companyName'),
  wechat: pickText(row, 'wechat'),
  intro: pickText(row, 'intro'),
  followRemark: pickText(row, 'followRemark'),
  createTime: pickText(row, 'createTime'),
});

function toSharingConsent(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    /** Before its text has been published nothing is shared, and there is nothing to choose. */
    published: isSet(row, 'published'),
    accepted: isSet(row, 'accepted'),
    /** The user has withdrawn: no agency will be theirs again. */
    noAssign: isSet(row, 'noAssign'),
    decision: pickText(row, 'decision'),
    version: pickText(row, 'version'),
    decidedAt: pickText(row, 'decidedAt'),
    noAssignAt: pickText(row, 'noAssignAt'),
    assigned: isSet(row, 'assigned'),
    agencyName: pickText(row, 'agencyName'),
    agencyContactPhone: pickText(row, 'agencyContactPhone'),
    needsPrompt: isSet(row, 'needsPrompt'),
  };
}
