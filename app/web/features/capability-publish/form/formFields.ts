import type { CapabilityPublishSnapshot, ServicePackageDraft } from '#web/features/capability-publish/capabilityForm.ts';
import {
  type Choices,
  capabilityModes,
  capabilityTypes,
  natureTypes,
  packagePriceUnits,
  packageTypes,
  scopeTypes,
} from '#web/features/capability-publish/choices.ts';

type NamesOf<Fields, Value> = { [Name in keyof Fields]: Fields[Name] extends Value ? Name : never }[keyof Fields] & string;

/** One control of the form. */
export type FieldSpec<Fields> = {
  readonly label: string;
  readonly placeholder?: string;
  readonly isRequired?: boolean;
} & (
  | { readonly control: 'line' | 'money'; readonly name: NamesOf<Fields, string> }
  | { readonly control: 'count'; readonly name: NamesOf<Fields, string>; readonly unit: string }
  | { readonly control: 'text'; readonly name: NamesOf<Fields, string>; readonly rows: number }
  | { readonly control: 'list'; readonly name: NamesOf<Fields, readonly string[]>; readonly isTags?: boolean }
  | { readonly control: 'choice'; readonly name: NamesOf<Fields, string | number>; readonly choices: Choices }
);

type CardFields = Omit<CapabilityPublishSnapshot, 'servicePackage'>;

/** Two columns: what is said of it, and what is chosen. */
export const cardFields: readonly (readonly FieldSpec<CardFields>[])[] = [
  [
    { control: 'line', name: 'capabilityName', label: '能力名称', placeholder: '让需求方一眼看懂你能提供什么', isRequired: true },
    {
      control: 'list',
      name: 'tags',
      isTags: true,
      label: '标签（逗号分隔，至少 3 个）',
      placeholder: '数据治理，需求分析，交付报告',
      isRequired: true,
    },
    {
      control: 'text',
      name: 'capabilityDesc',
      rows: 5,
      label: '能力说明（不少于 40 字）',
      placeholder: '写清适用场景、服务范围、输入要求、可以处理和不能处理的边界。',
      isRequired: true,
    },
    {
      control: 'text',
      name: 'skillCallInstructions',
      rows: 2,
      label: 'Skill 调用说明',
      placeholder: '如适用，说明输入、输出、限制和人工确认点。',
    },
    {
      control: 'text',
      name: 'mcpCallInstructions',
      rows: 2,
      label: 'MCP 调用说明',
      placeholder: '如适用，说明服务、权限、参数和数据边界。',
    },
  ],
  [
    { control: 'money', name: 'referencePrice', label: '参考价格', isRequired: true },
    { control: 'line', name: 'priceUnit', label: '计价单位', placeholder: '单 / 次 / 小时' },
    {
      control: 'line',
      name: 'availableTimeText',
      label: '可服务时间',
      placeholder: '工作日 9:00-18:00，通常 2 小时内响应',
      isRequired: true,
    },
    { control: 'choice', name: 'natureType', label: '能力性质', choices: natureTypes },
    { control: 'choice', name: 'capabilityMode', label: '交付模式', choices: capabilityModes },
    { control: 'choice', name: 'scopeType', label: '公开范围', choices: scopeTypes },
    { control: 'choice', name: 'capabilityType', label: '能力类型', choices: capabilityTypes },
  ],
];

export const packageFields: readonly (readonly FieldSpec<ServicePackageDraft>[])[] = [
  [
    { control: 'line', name: 'packageName', label: '服务包名称', isRequired: true },
    { control: 'text', name: 'packageDesc', rows: 3, label: '服务范围与客户输入', isRequired: true },
    { control: 'list', name: 'deliverables', label: '交付物（每行一项）', isRequired: true },
    { control: 'list', name: 'acceptanceStandards', label: '验收标准（每行一项）', isRequired: true },
    { control: 'list', name: 'requirements', label: '客户需提供的材料（每行一项）', isRequired: true },
    {
      control: 'list',
      name: 'exclusions',
      label: '不包含事项（每行一项）',
      placeholder: '写清哪些内容不在本服务范围内，例如不含服务器费用、不含第三方素材授权',
      isRequired: true,
    },
  ],
  [
    { control: 'money', name: 'priceAmount', label: '服务包价格', isRequired: true },
    { control: 'choice', name: 'priceUnit', label: '服务包计价单位', choices: packagePriceUnits },
    { control: 'count', name: 'deliveryDays', unit: '天', label: '交付天数', isRequired: true },
    { control: 'count', name: 'revisionCount', unit: '次', label: '含修改次数', isRequired: true },
    { control: 'choice', name: 'packageType', label: '服务包类型', choices: packageTypes },
  ],
];
