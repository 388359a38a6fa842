/*
 * Holds the filter choices of the market lists and turns a search into the path and parameters of
 * a list request. The lists differ in how a choice becomes a parameter. Task filters already carry
 * the service's field names and values, so empty ones are merely dropped, while capability filters
 * carry chip labels that are looked up in a table. The agent list has a single filter, passed by
 * name.
 */
import type { MarketListQuery } from './useMarketList.ts';
import type { MarketSearch } from './useMarketSearch.ts';

/**
 * Serves both as a label and as a key of the capability chips, so the defaults and the chip tables
 * must share it.
 */
const all = '全部';
/**
 * Its empty value is what taskListQuery drops, so picking it lifts the condition.
 */
export const noCondition = { value: '', label: all };

export const taskMarketSortOptions = [
  { value: 'newest', label: '最新发布' },
  { value: 'reward_desc', label: '报酬最高' },
  { value: 'duration_asc', label: '工期最短' },
  { value: 'node_asc', label: '节点最少' },
];
export const taskExecutorOptions = [
  noCondition,
  { value: 'human', label: '人工' },
  { value: 'hybrid', label: '人机协作' },
  { value: 'ai', label: 'AI' },
];
export const taskAcceptanceOptions = [
  noCondition,
  { value: 'low', label: '基础' },
  { value: 'medium', label: '标准' },
  { value: 'high', label: '严格' },
];
export const myTaskGroupOptions = [
  noCondition,
  { value: 'progress', label: '进行中' },
  { value: 'review', label: '待审核' },
  { value: 'done', label: '已完成' },
];
export const myTaskSortOptions = [
  { value: 'newest', label: '最新创建' },
  { value: 'budget_desc', label: '预算最高' },
  { value: 'deadline_asc', label: '截止最近' },
];
export const undertakenGroupOptions = [
  noCondition,
  { value: 'progress', label: '待交付' },
  { value: 'review', label: '待验收' },
  { value: 'done', label: '已结束' },
];

const taskListPaths = { market: '/pool/task/page', mine: '/task/mine/page', undertaken: '/task/undertaken/page' };

/** The filters bear the names of the query's fields; an empty one stands for no condition. */
export function taskListQuery(tab: keyof typeof taskListPaths, { keyword, filters, page }: MarketSearch<Record<string, string>>) {
  // The keyword is dropped like any empty filter. The string '0' would stay, since it is truthy.
  const conditions = Object.entries({ keyword, ...filters }).filter(([, value]) => value);
  // The page stands outside the dropping and is sent with every request. A filter named pageNo
  // would override it, as the conditions are spread last.
  return { path: taskListPaths[tab], params: { pageNo: page, ...Object.fromEntries(conditions) } };
}

/** The chosen chip of each row. */
export type CapabilityMarketFilters = Readonly<typeof defaultCapabilityFilters>;

/**
 * Each value must be a chip key in the row of the same name, or that row adds nothing to the
 * query.
 */
export const defaultCapabilityFilters = { nature: all, certification: all, price: all, sort: '综合' };

interface ChipRow {
  readonly name: keyof CapabilityMarketFilters;
  readonly label: string;
  /** What each chip asks for. */
  readonly chips: Readonly<Record<string, MarketListQuery['params']>>;
}

/**
 * The chips appear in the order of their keys. A key that is a plain whole number would jump to
 * the front, as JavaScript lists such keys first.
 */
export const capabilityChipRows: readonly ChipRow[] = [
  {
    name: 'nature',
    label: '性质',
    chips: { [all]: {}, 人工: { natureType: 0 }, AI: { natureType: 1 }, 人机结合: { natureType: 2 } },
  },
  {
    name: 'certification',
    label: '认证',
    chips: {
      [all]: {},
      基础: { certificationLevel: 'basic' },
      认证: { certificationLevel: 'certified' },
      学生: { certificationLevel: 'student' },
      专家: { certificationLevel: 'expert' },
      导师: { certificationLevel: 'mentor' },
      机构: { certificationLevel: 'org' },
    },
  },
  {
    name: 'price',
    label: '价格',
    chips: {
      [all]: {},
      '¥0–300': { minPrice: 0, maxPrice: 300 },
      '¥300–800': { minPrice: 300, maxPrice: 800 },
      '¥800+': { minPrice: 800 },
    },
  },
  {
    name: 'sort',
    label: '排序',
    chips: {
      综合: { sort: 'comprehensive' },
      最新: { sort: 'newest' },
      热门: { sort: 'popular' },
      好评: { sort: 'rating' },
      价格: { sort: 'price_asc' },
    },
  },
];

/**
 * Merges the parameters of the chosen chip of each row. With 人工, ¥800+ and 价格 that gives
 * natureType 0, minPrice 800 and sort 'price_asc', with no maxPrice. An empty keyword is kept, and
 * a label without a chip yields undefined, which Object.assign skips.
 */
export const capabilityListQuery = ({ keyword, filters, page }: MarketSearch<CapabilityMarketFilters>): MarketListQuery => ({
  path: '/capability/public/page',
  params: Object.assign({ pageNo: page, keyword }, ...capabilityChipRows.map(({ name, chips }) => chips[filters[name]])),
});

export const agentSourceOptions = [
  { value: '', label: '全部来源' },
  { value: 'codex_local', label: '本地智能体' },
  { value: 'coze', label: '扣子' },
  { value: 'dify', label: 'Dify' },
];

/**
 * An empty source becomes undefined instead of an empty string, whereas the keyword is passed even
 * when empty.
 */
export const agentListQuery = ({ keyword, filters, page }: MarketSearch<{ readonly executionType: string }>): MarketListQuery => ({
  path: '/aiagent/market/page',
  params: { pageNo: page, keyword, executionType: filters.executionType || undefined },
});
