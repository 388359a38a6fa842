/*
 * Reads a text with regular expressions and derives from it changes of a task form, a reply, a
 * readiness report and a plan. A text goes through `respond`: `understand` finds the changes, they
 * are laid over the form, and `missingIn` picks the next question. The plan's Markdown and its
 * nodes both come from `stepsFor`, which splits money and time by the shares of the craft found in
 * title and goal. Nothing is stored here: the functions return new values and leave the given form
 * as it was.
 */
import { categories, type Task } from '#local-service/families/tasks/records.ts';
import type { CreateForm, NodeDraft } from './records.ts';

/** The assistant in small: it takes a task out of the publisher's own words, asks for what is missing, and plans the work. */

type Changes = { readonly [Field in keyof CreateForm]?: CreateForm[Field] };

/** What a text says of the task. Answers to the assistant's questions begin with the name of the field. */
export function understand(text: string, form: CreateForm): Changes {
  const named = namedFields.find(([prefix]) => text.startsWith(prefix));
  if (named) return { [named[1]]: text.slice(named[0].length).trim() };
  // An answer about terms stops here even if nothing in it was understood, so it does not land in
  // the goal.
  if (/^(?:预算|截止时间|工期|任务强度)：/.test(text)) return termsIn(text);
  // The order decides: a budget step overwrites what `termsIn` took for a full amount. With 3000
  // in the form, `预算加500` is 500 to `budgetIn` but 3500 to `budgetStepIn`, and 3500 stands.
  const found = { ...termsIn(text), ...budgetStepIn(text, form), ...criteriaIn(text) };
  if (!form.goal) return { title: titleFrom(text), goal: text.trim(), ...found };
  if (isAside.test(text.trim())) return {};
  // Only clauses that are neither asides nor terms join the goal: `加一个夜间版，预算 3000` appends
  // `加一个夜间版` and leaves the rest to the budget. An empty clause counts as an aside, so a closing
  // full stop adds nothing.
  const wishes = text.split(/[，。；\n]/).filter((clause) => !isAside.test(clause.trim()) && !isTerm(clause));
  return { ...found, ...(wishes.length > 0 && { goal: `${form.goal}\n${wishes.join('，').trim()}` }) };
}

const isTerm = (clause: string) => Object.keys({ ...termsIn(clause), ...criteriaIn(clause) }).length > 0;

/** A question or a courtesy changes nothing of the task. */
const isAside = /[?？吗呢]$|^(?:谢谢|多谢|好的?|嗯|可以|明白|[，。！了啊])*$/;

const namedFields: readonly (readonly [prefix: string, field: keyof CreateForm])[] = [
  ['任务名称改为：', 'title'],
  ['目标改为：', 'goal'],
  ['验收标准：', 'criteria'],
];

const termsIn = (text: string): Changes => ({ ...budgetIn(text), ...timeIn(text), ...intensityIn(text) });

const factors: Readonly<Record<string, number>> = { 万: 10_000, 千: 1_000 };

function budgetIn(text: string): Changes {
  // Tried in this order: a named amount, a currency sign, a unit behind the number. `预算 1.5 万`
  // gives `1.5` and `万`, so 15000. Without a match the empty number becomes 0 and changes nothing.
  const [, number = '', unit = ''] =
    /(?:预算|报酬|价格)[^\d，。；]{0,6}([\d,]+(?:\.\d{1,2})?)\s*([万千])?/.exec(text) ??
    /[¥￥]\s*([\d,]+(?:\.\d{1,2})?)\s*([万千])?/.exec(text) ??
    /([\d,]+(?:\.\d{1,2})?)\s*([万千])?\s*[元块]/.exec(text) ??
    [];
  const yuan = Number(number.replaceAll(',', '')) * (factors[unit] ?? 1);
  return yuan > 0 ? { budget: String(Math.round(yuan * 100) / 100) } : {};
}

/** What is put on top of the budget, or taken off it. */
function budgetStepIn(text: string, { budget }: CreateForm): Changes {
  // `降到 2000` does not match, because 到 may not stand between verb and number: it names a new
  // amount, not a step.
  const [, subject = '', verb = '', step = '', currency = ''] =
    /(预算|报酬|价格)?[^\d，。；]{0,3}([加减降])[^\d，。；到至成为]{0,2}([\d,.]+\s*[万千]?)\s*([元块]?)/.exec(text) ?? [];
  // Without a budget word or a currency, as in `加 3 页`, `cash` stays undefined, the sum becomes
  // NaN and no step is taken.
  const { budget: cash } = subject || currency ? budgetIn(`预算${step}`) : {};
  const changed = Number(budget) + (verb === '加' ? 1 : -1) * Number(cash);
  return changed > 0 ? { budget: String(Math.round(changed * 100) / 100) } : {};
}

const numerals = '零一二三四五六七八九';

function numberFrom(text: string): number {
  if (/\d/.test(text)) return Number(text);
  if (text === '半') return 0.5;
  // `十五` has nothing before 十 and counts as 10 + 5; `二十` has nothing after it and gives 20.
  // Without 十, the place in `numerals` is the value, and a text not found there gives -1, which
  // `timeIn` turns away.
  const [tens, ones] = text.replace('两', '二').split('十');
  if (ones === undefined) return numerals.indexOf(text.replace('两', '二'));
  return (tens ? numerals.indexOf(tens) : 1) * 10 + (ones ? numerals.indexOf(ones) : 0);
}

/** How long something may take. A month without "个" is one of the calendar: "六月的读书会". */
const spans =
  /(?<![\d月十.])(\d{1,3}(?:\.\d)?|[一二两三四五六七八九十]{1,3}|半)\s*个?\s*(工作日|自然日|天|日|周|星期|礼拜|(?<=[个半]\s*)月)/;

function timeIn(text: string): Changes {
  const [date] = /\d{4}-\d{2}-\d{2}/.exec(text) ?? [];
  // A date and a duration exclude each other, so whichever is found clears the other. The date
  // wins if a text has both.
  if (date) return { deadline: date, durationValue: null, durationUnit: null };
  // The lookbehind in `spans` keeps calendar dates out: the 15 in `6月15日` follows 月 and is not
  // read as fifteen days.
  const [, number = '', unit = ''] = spans.exec(text) ?? [];
  const value = numberFrom(number);
  if (!number || value <= 0) return {};
  if (unit === '月' && Number.isInteger(value)) return { deadline: '', durationValue: value, durationUnit: 'month' };
  // Whole months have returned above as months; the rest is counted in days. `半个月` is 0.5 × 30 =
  // 15 and `两周` is 2 × 7 = 14. A part of a day is rounded up.
  const days = value * (unit === '月' ? 30 : /周|星期|礼拜/.test(unit) ? 7 : 1);
  return { deadline: '', durationValue: Math.ceil(days), durationUnit: 'day' };
}

function intensityIn(text: string): Changes {
  const [, intensityLevel] = intensities.find(([words]) => words.test(text)) ?? [];
  return intensityLevel ? { intensityLevel } : {};
}

const intensities = [
  [/轻度|不急|业余/, 'light'],
  [/高强度|加急|全职/, 'heavy'],
  [/中度|中等强度/, 'medium'],
] as const;

function criteriaIn(text: string): Changes {
  const [, criteria] = /(?:验收标准|验收)[是为：:，]*\s*([^。\n]{4,})/.exec(text) ?? [];
  return criteria ? { criteria: criteria.trim() } : {};
}

/** The first clause, without the words with which one asks for something. */
function titleFrom(text: string): string {
  // `我想要做一个读书会小程序，预算 2 万` is cut at the comma, loses `我`, `想要`, `做` and `一个`, and leaves `读书会小程序`.
  // A clause made of such words alone is kept whole, so the title does not become empty through
  // them.
  const [clause = ''] = text.trim().split(/[，。；！？\n]|预算|工期/);
  const title = clause.replace(
    /^(?:(?:你好|您好|请问|我们|我|想要|想|需要|要|请|帮忙|帮我|帮|找人|完成|做|开发|整理清洗|整理)\s*)+(?:一个|一份|一批|一下|一套)?/,
    '',
  );
  return (title || clause).trim().slice(0, 24);
}

interface Question {
  /** As the client knows it. */
  readonly item: string;
  readonly ask: string;
  readonly isOpen: (form: CreateForm) => boolean;
}

const isSkipped = ({ skippedFields }: CreateForm, section: string) => skippedFields.split(',').includes(section);

/** In the order in which they are asked. */
const questions: readonly Question[] = [
  { item: '任务目标', ask: '想完成什么？说说成果给谁用、用在哪里。', isOpen: ({ goal }) => !goal.trim() },
  { item: '预算', ask: '总预算是多少？', isOpen: (form) => !isSkipped(form, 'budget') && !(Number(form.budget) > 0) },
  { item: '截止时间', ask: '希望多久交付？', isOpen: (form) => !isSkipped(form, 'deadline') && !form.deadline && !form.durationValue },
  { item: '任务强度', ask: '投入强度大概怎样？', isOpen: (form) => !isSkipped(form, 'intensity') && !form.intensityLevel },
];

const missingIn = (form: CreateForm) => questions.filter(({ isOpen }) => isOpen(form));

/** What the task looks like after a text, and what the assistant says: what it has noted, and the next question. */
export function respond(text: string, before: CreateForm): { readonly form: CreateForm; readonly reply: string } {
  const changes = understand(text, before);
  const form = { ...before, ...changes };
  const noted = [
    changes.title && `任务「${changes.title}」`,
    changes.goal && !changes.title && '任务说明',
    changes.budget && `预算 ¥${Number(changes.budget).toLocaleString('zh-CN')}`,
    (changes.durationValue || changes.deadline) && `工期 ${timeTextOf(form)}`,
    changes.intensityLevel && '投入强度',
    changes.criteria && '验收标准',
  ].filter(Boolean);
  const [next] = missingIn(form);
  const begin = noted.length > 0 ? `已记下${noted.join('、')}。` : '任务没有改动，想改什么可以直接说。';
  return { form, reply: `${begin}${next?.ask ?? '核心资料齐了，可以直接送审，也可以先看方案。'}` };
}

/** What is still open, with quick answers where the budget, the time or the effort is asked for. */
export function analysisOf(form: CreateForm, fileCount: number) {
  // Missing files add an item to the list but do not lower `completeness`, which counts the
  // questions alone: two open of four give 0.5 either way.
  const missingItems = missingIn(form).map(({ item }) => item);
  return {
    missingItems: fileCount > 0 ? missingItems : [...missingItems, '资料附件'],
    dynamicChips: [],
    completeness: 1 - missingItems.length / questions.length,
    readiness: readinessOf(form),
  };
}

/** How likely the review is to pass. */
export function readinessOf(form: CreateForm) {
  const missing = missingIn(form);
  // One digit, numeral or word such as 逐项 is enough. The text from `criteriaFor` contains 全部 and
  // 逐项, and the suggestion's prefix is one that `understand` knows, so a suggestion sent back as
  // it is passes this test.
  const isMeasurable = /\d|[一二三四五六七八九十]|逐项|全部/.test(form.criteria);
  const checklist = [
    ...questions.map(({ item, ask }) => {
      const passed = !missing.some((open) => open.item === item);
      return { key: item, label: item, passed, detail: passed ? '' : ask };
    }),
    { key: 'criteria', label: '验收标准', passed: isMeasurable, detail: isMeasurable ? '' : '写明数量和格式，更容易通过审核。' },
  ];
  const passed = checklist.filter((item) => item.passed).length;
  // Only a missing goal blocks and turns the level red. With the goal there, three of the five
  // checks passed give a score of 60 and yellow.
  const blockers = missing.filter(({ item }) => item === '任务目标').map(({ ask }) => ask);
  return {
    riskLevel: blockers.length > 0 ? 'red' : passed < checklist.length ? 'yellow' : 'green',
    readinessScore: Math.round((100 * passed) / checklist.length),
    checklist,
    blockers,
    warnings: isMeasurable || !form.goal ? [] : ['验收标准还不能逐项核对'],
    rewriteSuggestions: isMeasurable || !form.goal ? [] : [`验收标准：${criteriaFor(form)}`],
  };
}

/** A trade, and the steps in which its work is done: the share of the money and of the time, and what comes out. */
interface Craft {
  readonly words: RegExp;
  readonly category: Task['category'];
  readonly steps: readonly (readonly [title: string, output: string, share: number, type?: string])[];
}

/**
 * The first match wins, so the order matters: `脚本` stands in two trades and goes to software. The
 * shares of a trade add up to 1; `stepsFor` relies on that when it leaves the last step what
 * remains.
 */
const crafts: readonly Craft[] = [
  {
    words: /小程序|开发|接口|系统|网站功能|脚本/,
    category: 'software',
    steps: [
      ['需求与接口确认', '功能清单、页面草图和接口说明', 0.2],
      ['功能开发与联调', '可运行的版本和源代码', 0.6, 'human_ai'],
      ['测试与上线支持', '测试记录和上线说明', 0.2],
    ],
  },
  {
    words: /设计|官网|落地页|海报|图标|品牌|原型/,
    category: 'design',
    steps: [
      ['风格与版式方向', '两版方向稿和说明', 0.3],
      ['全部页面设计', '完整设计稿，含移动端', 0.5],
      ['源文件整理交付', '分层命名的可编辑源文件', 0.2],
    ],
  },
  {
    words: /数据|报表|表格|清洗|统计|看板/,
    category: 'data',
    steps: [
      ['数据口径确认', '字段说明和去重规则', 0.2],
      ['清洗与汇总', '清洗后的数据表和处理记录', 0.5, 'human_ai'],
      ['可视化报告', '图表报告和结论摘要', 0.3],
    ],
  },
  {
    words: /文案|推文|翻译|脚本|策划|写/,
    category: 'copywriting',
    steps: [
      ['选题与提纲', '提纲和两个标题方向', 0.25],
      ['正文撰写', '完整文稿', 0.5, 'human_ai'],
      ['校对定稿', '定稿和修改记录', 0.25],
    ],
  },
];

const anyCraft: Craft = {
  words: /./,
  category: 'service',
  steps: [
    ['需求确认与准备', '确认后的需求清单', 0.3],
    ['执行与完整交付', '按目标完成的全部成果', 0.7],
  ],
};

export const craftOf = ({ title, goal }: CreateForm): Craft => crafts.find(({ words }) => words.test(title + goal)) ?? anyCraft;

const criteriaFor = (form: CreateForm) =>
  `${craftOf(form)
    .steps.map(([, output]) => output)
    .join('、')}全部提交，并与任务目标逐项相符。`;

export function daysIn({ durationValue, durationUnit }: CreateForm): number {
  // Without a duration 14 is assumed, also when the form has only a deadline. A month counts as 30
  // days.
  return (durationValue ?? 14) * (durationUnit === 'month' ? 30 : 1);
}

export const timeTextOf = ({ deadline, durationValue, durationUnit }: CreateForm) =>
  durationValue ? `${durationValue} ${durationUnit === 'month' ? '个月' : '天'}` : deadline;

/** The plan as Markdown, out of what the publisher has said. */
export function planFor(form: CreateForm, fileNames: readonly string[]): string {
  const steps = stepsFor(form).map(({ title, output, days }, index) => `${index + 1}. **${title}**（${days} 天）：${output}`);
  const sections = [
    ['目标', form.goal],
    ['步骤', steps.join('\n')],
    ['验收', form.criteria || criteriaFor(form)],
    [
      '预算与工期',
      `总预算 ${form.budget ? `¥${Number(form.budget).toLocaleString('zh-CN')}` : '待定'}，${timeTextOf(form) || '工期待定'}。`,
    ],
    ['参考资料', fileNames.map((name) => `- ${name}`).join('\n')],
  ];
  return sections.flatMap(([heading, text]) => (text ? [`## ${heading}\n\n${text}`] : [])).join('\n\n');
}

/** The plan's steps as nodes, whose amounts together are the budget to the cent. */
export function nodesFor(form: CreateForm, newId: () => bigint): readonly NodeDraft[] {
  const capabilityTags = categories[craftOf(form).category];
  // A node depends on the one before it by `seq`: the third has `2`, the first an empty text. An
  // amount of 0 is left undefined and does not show as 0.00.
  return stepsFor(form).map(({ title, output, days, cents, type }, index) => ({
    draftNodeId: newId(),
    seq: index + 1,
    nodeTitle: title,
    nodeType: type,
    expectedOutput: output,
    acceptanceCriteria: `${output}齐全，可以打开并逐项核对。`,
    deliveryDays: days,
    timeRequirement: `领取后 ${days} 天内交付`,
    allocatedAmount: cents > 0 ? (cents / 100).toFixed(2) : undefined,
    difficulty: 'medium',
    difficultyScore: 3,
    capabilityTags,
    dependsOnCsv: index > 0 ? String(index) : '',
    sourceStage: 'solution_plan',
  }));
}

function stepsFor(form: CreateForm) {
  const { steps } = craftOf(form);
  // Counted in cents so that the parts add up exactly; a budget that is not a number becomes 0.
  const budget = Math.round(Number(form.budget) * 100) || 0;
  const total = daysIn(form);
  let left = budget;
  let daysLeft = total;
  return steps.map(([title, output, share, type = 'human'], index) => {
    // Whole yuan and whole days, and what remains for the last one.
    const isLast = index === steps.length - 1;
    // Rounding down keeps the remainder from going negative: 1000.50 in shares of 0.3, 0.5 and 0.2
    // gives 300, 500 and 200.50.
    const cents = isLast ? left : Math.floor((budget * share) / 100) * 100;
    // 14 days in those shares give 4, 7 and 3. No step is shorter than a day, so short tasks can
    // exceed their total: one day over three steps gives 1, 1 and 1.
    const days = Math.min(365, Math.max(1, isLast ? daysLeft : Math.round(total * share)));
    left -= cents;
    daysLeft -= days;
    return { title, output, type, cents, days };
  });
}
