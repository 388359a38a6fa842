import { missingIn, type PackageDraft, type Snapshot } from './records.ts';

/** The assistant in small: it makes a whole offer out of what its owner says, and asks for the price, which it cannot know. */

const listIn = (text: string) =>
  text
    .split(/[、，,；;\n]/)
    .map((entry) => entry.trim())
    .filter(Boolean);
const numberIn = (text: string) => /\d+(?:\.\d{1,2})?/.exec(text.replaceAll(',', ''))?.[0] ?? '';

type Change = (snapshot: Snapshot, value: string) => Snapshot;
const inPackage =
  (change: (value: string) => Partial<PackageDraft>): Change =>
  (snapshot, value) => ({ ...snapshot, servicePackage: { ...snapshot.servicePackage, ...change(value) } });

/** Answers that name their field. */
const namedFields: readonly (readonly [prefix: string, change: Change])[] = [
  ['能力名称改为：', (snapshot, capabilityName) => ({ ...snapshot, capabilityName })],
  ['标签：', (snapshot, value) => ({ ...snapshot, tags: listIn(value) })],
  ['参考报价：', (snapshot, value) => priced(snapshot, numberIn(value))],
  ['服务说明改为：', (snapshot, capabilityDesc) => ({ ...snapshot, capabilityDesc })],
  ['交付物：', inPackage((value) => ({ deliverables: listIn(value) }))],
  ['验收标准：', inPackage((value) => ({ acceptanceStandards: listIn(value) }))],
  ['不包含事项：', inPackage((value) => ({ exclusions: listIn(value) }))],
  ['交付天数：', inPackage((value) => ({ deliveryDays: numberIn(value) }))],
  ['修改次数：', inPackage((value) => ({ revisionCount: numberIn(value) }))],
];

const priced = (snapshot: Snapshot, price: string): Snapshot => ({
  ...snapshot,
  referencePrice: price,
  servicePackage: { ...snapshot.servicePackage, priceAmount: price },
});

function understand(text: string, snapshot: Snapshot): Snapshot {
  const [prefix = '', change] = namedFields.find(([prefix]) => text.startsWith(prefix)) ?? [];
  if (change) return change(snapshot, text.slice(prefix.length).trim());
  const [, price = ''] = /([\d,]+(?:\.\d{1,2})?)\s*[元块]/.exec(text) ?? /[¥￥]\s*([\d,]+(?:\.\d{1,2})?)/.exec(text) ?? [];
  const [, days = ''] = /(\d{1,3})\s*天/.exec(text) ?? [];
  const offer = snapshot.capabilityName ? snapshot : offerFrom(text, snapshot);
  const [, revisions = ''] = /(\d{1,2})\s*次/.exec(text) ?? [];
  const withPrice = price ? priced(offer, price.replaceAll(',', '')) : offer;
  const terms = { ...(days && { deliveryDays: days }), ...(revisions && { revisionCount: revisions }) };
  return { ...withPrice, servicePackage: { ...withPrice.servicePackage, ...terms } };
}

function offerFrom(text: string, snapshot: Snapshot): Snapshot {
  const [clause = ''] = text.trim().split(/[，。；！？\n]/);
  const name =
    clause.replace(/^(?:你好|您好|我|想|要|能|可以|会|为企业|提供|承接|发布|做|帮人|帮|一个)+/, '').slice(0, 24) || clause.slice(0, 24);
  const about = `${text.trim().replace(/[。！]?$/, '。')}开始前先确认目标与资料，过程中同步进度，交付后按约定修改，直到内容可以直接使用。`;
  return {
    ...snapshot,
    capabilityName: name,
    capabilityDesc: about,
    tags: tagsFor(text),
    availableTimeText: '工作日 10:00–19:00',
    servicePackage: {
      ...snapshot.servicePackage,
      packageName: `${name} · 标准包`,
      packageDesc: `按约定范围完成${name}，含一次集中修改。`,
      deliverables: ['完整成果文件', '使用说明'],
      acceptanceStandards: ['成果与预约时写明的目标逐项相符', '文件可以正常打开和编辑'],
      requirements: ['目标说明和参考资料'],
      exclusions: ['约定范围以外的新增内容'],
      deliveryDays: '7',
    },
  };
}

const trades: readonly (readonly [words: RegExp, tags: readonly string[]])[] = [
  [/翻译|文案|写作|推文/, ['文案', '翻译', '内容整理']],
  [/设计|图标|界面|品牌|海报/, ['界面设计', '视觉', '品牌']],
  [/数据|报表|看板|表格/, ['数据清洗', '报表', '看板']],
  [/开发|小程序|接口|网站/, ['开发', '小程序', '接口']],
];
const tagsFor = (text: string) => trades.find(([words]) => words.test(text))?.[1] ?? ['咨询', '方案', '一对一'];

const questions: Readonly<Record<string, string>> = {
  capabilityName: '你想提供什么服务？说说做什么、做给谁。',
  tags: '用哪几个标签让别人找到它？至少三个。',
  capabilityDesc: '再多说一点：包括什么、怎么做、有什么经验。',
  referencePrice: '这项服务打算收多少钱？',
  availableTimeText: '你什么时间可以服务？',
  'servicePackage.priceAmount': '这个服务包打算收多少钱？',
  'servicePackage.deliveryDays': '需要几天交付？',
};

export function nextQuestionOf(snapshot: Snapshot): string {
  const [gap] = missingIn(snapshot);
  return gap ? (questions[gap] ?? '还有几项服务约定没有填写，可以直接说，也可以在表单里补充。') : '';
}

/** What an offer looks like after a text, or after an answer that was picked, and what the assistant says to it. */
export function respond(text: string, patch: Readonly<Record<string, unknown>> | undefined, before: Snapshot) {
  const snapshot = patch ? { ...before, ...patch } : understand(text, before);
  const isChanged = JSON.stringify(snapshot) !== JSON.stringify(before);
  const begin = isChanged ? `已更新「${snapshot.capabilityName || '服务草稿'}」。` : '服务没有改动，想改什么可以直接说。';
  return { snapshot, reply: `${begin}${nextQuestionOf(snapshot) || '资料齐了，核对后可以采用方案并送审。'}` };
}

const outsideContact = /微信号|加微信|vx|QQ|手机号|1\d{10}/i;

/** How likely the review is to pass. Contacts outside the platform stop it. */
export function readinessOf(snapshot: Snapshot) {
  const missing = missingIn(snapshot);
  const blockers = outsideContact.test(snapshot.capabilityDesc + snapshot.servicePackage.packageDesc)
    ? ['服务说明里有站外联系方式，请改为在平台内沟通。']
    : [];
  const checklist = [
    { key: 'complete', label: '资料完整', passed: missing.length === 0, detail: nextQuestionOf(snapshot) },
    { key: 'contact', label: '没有站外联系方式', passed: blockers.length === 0, detail: blockers[0] ?? '' },
  ];
  return {
    riskLevel: blockers.length > 0 ? 'red' : missing.length > 0 ? 'yellow' : 'green',
    readinessScore: Math.max(0, 100 - missing.length * 7 - blockers.length * 40),
    checklist,
    blockers,
    warnings: missing.length > 0 ? [`还有 ${missing.length} 项没有填写`] : [],
    rewriteSuggestions: [],
  };
}
