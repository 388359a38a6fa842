import { asRecord, pickNumber, type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { isEqual } from '#web/shared/commands/mergeEdits.ts';
import { isPositiveMoney, isSameMoney, plainMoneyText } from '#web/shared/format/money.ts';
import type { CapabilityPublishSession } from './capabilityRecords.ts';
import { normalizeCaseMedia, parseCaseMedia } from './media/caseMedia.ts';

/** A capability card with its package, as it is written. Numbers stay as they were typed. */
export type CapabilityPublishSnapshot = Readonly<ReturnType<typeof normalizeCapabilitySnapshot>>;
export type ServicePackageDraft = Readonly<ReturnType<typeof toServicePackageDraft>>;

/** Reads what a conversation has stored. Without anything it gives a blank card. */
export function normalizeCapabilitySnapshot(stored: unknown) {
  const row = recordOrEmpty(stored);
  return {
    capabilityName: textIn(row, 'capabilityName'),
    capabilityDesc: textIn(row, 'capabilityDesc'),
    /** Yuan. */
    referencePrice: textIn(row, 'referencePrice'),
    priceUnit: textIn(row, 'priceUnit', '单'),
    availableTimeText: textIn(row, 'availableTimeText'),
    skillCallInstructions: textIn(row, 'skillCallInstructions'),
    mcpCallInstructions: textIn(row, 'mcpCallInstructions'),
    tags: listIn(row, 'tags'),
    /** 1 for a card that only its owner sees. */
    scopeType: pickNumber(row, 'scopeType') ?? 0,
    natureType: pickNumber(row, 'natureType') ?? 0,
    capabilityType: pickNumber(row, 'capabilityType') ?? 1,
    /** `single`, `local_ai` or `hybrid_cluster`. */
    capabilityMode: textIn(row, 'capabilityMode', 'single'),
    media: parseCaseMedia(row.media),
    servicePackage: toServicePackageDraft(recordOrEmpty(row.servicePackage)),
  };
}

const toServicePackageDraft = (row: Row) => ({
  categoryCode: textIn(row, 'categoryCode'),
  packageName: textIn(row, 'packageName'),
  /** `human`, `agent` or `human_ai`. */
  packageType: textIn(row, 'packageType', 'human'),
  packageDesc: textIn(row, 'packageDesc'),
  deliverables: listIn(row, 'deliverables'),
  acceptanceStandards: listIn(row, 'acceptanceStandards'),
  requirements: listIn(row, 'requirements'),
  exclusions: listIn(row, 'exclusions'),
  sampleMedia: listIn(row, 'sampleMedia'),
  /** Yuan. */
  priceAmount: textIn(row, 'priceAmount'),
  /** `package`, `once`, `hour` or `day`. */
  priceUnit: textIn(row, 'priceUnit', 'package'),
  deliveryDays: textIn(row, 'deliveryDays'),
  revisionCount: textIn(row, 'revisionCount', '1'),
});

function textIn(row: Row, name: string, fallback = ''): string {
  const value = row[name];
  return value === undefined || value === null ? fallback : String(value);
}

const listIn = (row: Row, name: string): readonly string[] =>
  readList(row[name])
    .map((entry) => String(entry ?? '').trim())
    .filter(Boolean);

export const blankCapabilityDraft = normalizeCapabilitySnapshot({});

/** The form as it is sent. What the service keeps of the card besides, it gets back as it was. */
export function toStoredSnapshot(form: CapabilityPublishSnapshot, { snapshot }: CapabilityPublishSession): Row {
  return {
    ...snapshot,
    ...form,
    referencePrice: plainMoneyText(form.referencePrice),
    media: normalizeCaseMedia(form.media),
    autoPublishAfterReview: false,
    servicePackage: {
      ...asRecord(snapshot.servicePackage),
      ...form.servicePackage,
      priceAmount: plainMoneyText(form.servicePackage.priceAmount),
    },
  };
}

/** Whether two forms say the same to the service, though one writes 3500 and the other 3500.00. A file that waits for its upload is a change. */
export function isSameCapability(one: CapabilityPublishSnapshot, other: CapabilityPublishSnapshot): boolean {
  const prices = (form: CapabilityPublishSnapshot) => [form.referencePrice, form.servicePackage.priceAmount] as const;
  const [[card, pack], [otherCard, otherPack]] = [prices(one), prices(other)];
  return isSameMoney(card, otherCard) && isSameMoney(pack, otherPack) && isEqual(words(one), words(other));
}

const words = ({ servicePackage, media, ...card }: CapabilityPublishSnapshot) => ({
  ...trimmed(card),
  referencePrice: '',
  media: media.map(({ url, key }) => url || key),
  servicePackage: { ...trimmed(servicePackage), priceAmount: '' },
});

const trimmed = (fields: object): Row =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value]));

export const mostRevisions = 20;

const isWhole = (text: string, least: number) => text.trim() !== '' && Number.isInteger(Number(text)) && Number(text) >= least;

interface Requirement<Fields> {
  readonly name: keyof Fields & string;
  readonly label: string;
  readonly isMet: (fields: Fields) => boolean;
  /** What is wrong with it when something was written all the same. */
  readonly limit?: string;
}

const priceLimit = '请填写大于 0 的金额，最多两位小数。';

/** What a card needs before it can be reviewed, in the order in which it is asked for. */
const cardRequirements: readonly Requirement<CapabilityPublishSnapshot>[] = [
  { name: 'capabilityName', label: '能力名称', isMet: ({ capabilityName }) => capabilityName.trim() !== '' },
  { name: 'tags', label: '至少 3 个标签', isMet: ({ tags }) => tags.filter((tag) => tag.trim()).length >= 3 },
  { name: 'capabilityDesc', label: '不少于 40 字的能力说明', isMet: ({ capabilityDesc }) => capabilityDesc.trim().length >= 40 },
  { name: 'referencePrice', label: '参考价格', isMet: ({ referencePrice }) => isPositiveMoney(referencePrice), limit: priceLimit },
  { name: 'availableTimeText', label: '可服务时间', isMet: ({ availableTimeText }) => availableTimeText.trim() !== '' },
];
const hasEntry = (list: readonly string[]) => list.some((entry) => entry.trim() !== '');
const packageRequirements: readonly Requirement<ServicePackageDraft>[] = [
  { name: 'packageName', label: '服务包名称', isMet: ({ packageName }) => packageName.trim() !== '' },
  { name: 'packageDesc', label: '服务包说明', isMet: ({ packageDesc }) => packageDesc.trim() !== '' },
  { name: 'deliverables', label: '交付物', isMet: ({ deliverables }) => hasEntry(deliverables) },
  { name: 'acceptanceStandards', label: '验收标准', isMet: ({ acceptanceStandards }) => hasEntry(acceptanceStandards) },
  { name: 'requirements', label: '客户需提供的材料', isMet: ({ requirements }) => hasEntry(requirements) },
  { name: 'exclusions', label: '不包含事项', isMet: ({ exclusions }) => hasEntry(exclusions) },
  { name: 'priceAmount', label: '服务包价格', isMet: ({ priceAmount }) => isPositiveMoney(priceAmount), limit: priceLimit },
  { name: 'deliveryDays', label: '交付天数', isMet: ({ deliveryDays }) => isWhole(deliveryDays, 1), limit: '请填写整天数，至少 1 天。' },
  {
    name: 'revisionCount',
    label: '包含的修改次数',
    isMet: ({ revisionCount }) => isWhole(revisionCount, 0) && Number(revisionCount) <= mostRevisions,
    limit: `请填写 0 到 ${mostRevisions} 的整数。`,
  },
];
const inPackage = 'servicePackage.';

export const isPackageField = (key: string): boolean => key.startsWith(inPackage);

/** The keys of what still keeps a card from its review. The service names them alike. */
export const missingCapabilityFields = (form: CapabilityPublishSnapshot): readonly string[] => [
  ...cardRequirements.filter(({ isMet }) => !isMet(form)).map(({ name }) => name),
  ...packageRequirements.filter(({ isMet }) => !isMet(form.servicePackage)).map(({ name }) => inPackage + name),
];

const faultsIn = <Fields>(requirements: readonly Requirement<Fields>[], fields: Fields) =>
  requirements
    .filter(({ name, limit, isMet }) => limit && String(fields[name]).trim() && !isMet(fields))
    .map(({ name, limit = '' }) => [name, limit] as const);

/** What is wrong with what was written, by the same keys. */
export const capabilityFaults = (form: CapabilityPublishSnapshot): ReadonlyMap<string, string> =>
  new Map([
    ...faultsIn(cardRequirements, form),
    ...faultsIn(packageRequirements, form.servicePackage).map(([name, limit]) => [inPackage + name, limit] as const),
  ]);

export const capabilityFieldLabels: ReadonlyMap<string, string> = new Map([
  ...cardRequirements.map(({ name, label }) => [name, label] as const),
  ...packageRequirements.map(({ name, label }) => [inPackage + name, label] as const),
]);

/** Splits what was typed as a list. */
export const entriesIn = (text: string, separators = /[\n；;]/): readonly string[] =>
  text
    .split(separators)
    .map((entry) => entry.trim())
    .filter(Boolean);
export const tagSeparators = /[,，]/;

export const snapshotOf = ({ snapshot }: CapabilityPublishSession): CapabilityPublishSnapshot => normalizeCapabilitySnapshot(snapshot);
