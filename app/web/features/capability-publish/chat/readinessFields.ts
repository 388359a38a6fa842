import type { PublishField } from '#web/features/ai-publish/AiPublishReadinessCard.tsx';
import type { CapabilityPublishSnapshot } from '#web/features/capability-publish/capabilityForm.ts';
import type { ReviewStanding } from '#web/features/capability-publish/review/reviewStanding.ts';
import { plainMoneyText } from '#web/shared/format/money.ts';
import { moneyText } from '#web/shared/format/text.ts';

interface SettledField {
  readonly key: string;
  readonly label: string;
  readonly placeholder: string;
  /** What it belongs to, which may be closed to changes. */
  readonly part: 'cardEditable' | 'packageEditable';
  readonly textOf: (form: CapabilityPublishSnapshot) => string;
  /** What the assistant is told when the user changes it, and the unit that it needs. */
  readonly prefix: string;
  readonly unit?: string;
}

const withUnit = (amount: string, unit: string) => (amount ? `${amount} ${unit}` : '');

/** What the talk has settled, as it is shown beside it. */
const settledFields: readonly SettledField[] = [
  {
    key: 'capabilityName',
    label: '能力名称',
    placeholder: '简洁说明你能提供什么服务',
    part: 'cardEditable',
    textOf: ({ capabilityName }) => capabilityName,
    prefix: '能力名称改为：',
  },
  {
    key: 'tags',
    label: '能力标签',
    placeholder: '至少 3 个，用顿号或逗号分隔',
    part: 'cardEditable',
    textOf: ({ tags }) => tags.join('、'),
    prefix: '标签：',
  },
  {
    key: 'referencePrice',
    label: '参考报价',
    placeholder: '如 3500',
    part: 'cardEditable',
    textOf: ({ referencePrice, priceUnit }) => (referencePrice ? `${moneyText(plainMoneyText(referencePrice))}/${priceUnit || '单'}` : ''),
    prefix: '参考报价：',
    unit: '元',
  },
  {
    key: 'capabilityDesc',
    label: '能力说明',
    placeholder: '40 字以上，写清服务场景与交付边界',
    part: 'cardEditable',
    textOf: ({ capabilityDesc }) => capabilityDesc,
    prefix: '服务说明改为：',
  },
  {
    key: 'deliverables',
    label: '交付物',
    placeholder: '用分号分隔每一项交付成果',
    part: 'packageEditable',
    textOf: ({ servicePackage }) => servicePackage.deliverables.join('；'),
    prefix: '交付物：',
  },
  {
    key: 'acceptanceStandards',
    label: '验收标准',
    placeholder: '明确验收合格标准',
    part: 'packageEditable',
    textOf: ({ servicePackage }) => servicePackage.acceptanceStandards.join('；'),
    prefix: '验收标准：',
  },
  {
    key: 'exclusions',
    label: '不包含事项',
    placeholder: '例如不含第三方素材版权与服务器费用',
    part: 'packageEditable',
    textOf: ({ servicePackage }) => servicePackage.exclusions.join('；'),
    prefix: '不包含事项：',
  },
  {
    key: 'deliveryDays',
    label: '交付天数',
    placeholder: '如 5',
    part: 'packageEditable',
    textOf: ({ servicePackage }) => withUnit(servicePackage.deliveryDays, '天'),
    prefix: '交付天数：',
    unit: '天',
  },
  {
    key: 'revisionCount',
    label: '修改次数',
    placeholder: '如 2',
    part: 'packageEditable',
    textOf: ({ servicePackage }) => withUnit(servicePackage.revisionCount, '次'),
    prefix: '修改次数：',
    unit: '次',
  },
];

export const readinessFields = (form: CapabilityPublishSnapshot, standing: ReviewStanding): readonly PublishField[] =>
  settledFields.map(({ key, label, placeholder, part, textOf }) => ({
    key,
    label,
    placeholder,
    value: textOf(form),
    readOnly: !standing[part],
  }));

/** A field that was changed beside the talk, in words for the assistant. */
export function quickEditWords(key: string, typed: string): string {
  const { prefix = '', unit = '' } = settledFields.find((field) => field.key === key) ?? {};
  // The price is edited as it is shown, with what it is for: "3500/单".
  const value = key === 'referencePrice' ? typed.replace(/\/.*$/s, '').trim() : typed;
  return prefix && prefix + value + (value.endsWith(unit) ? '' : unit);
}
