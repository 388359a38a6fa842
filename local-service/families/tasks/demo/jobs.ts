/*
 * Holds the job templates of the demo market: functions that put a business's words into a plan
 * with its steps. The market calls them by position, so their order decides which shop gets which
 * job in which round. Amounts are base prices that the market multiplies by a rate, and the days
 * of the steps decide how far back a taken task is published.
 */
import type { Piece, Plan } from '#local-service/families/tasks/records.ts';

/** Somebody's trade, in the words that its tasks need. */
export interface Business {
  /**
   * Stands in every title, directly before other words, so it has to read well without a space.
   */
  readonly shop: string;
  readonly goods: string;
  /**
   * Used as subject and as object within sentences, so it has to be a plain noun for people.
   */
  readonly guests: string;
}

export interface Job extends Plan {
  /**
   * Short tuples in place of full step records; the market turns them into records before it
   * creates the task.
   */
  readonly steps: readonly Step[];
}

/**
 * Read by position in several places of the market, so the order is fixed. A step without a worker
 * becomes `human`; `ai` makes the market look for a ready agent of the taker.
 */
type Step = readonly [title: string, output: string, days: number, amount: number, worker?: Piece['worker']];

/** What a business gives away. */
export const jobs = {
  // Claimed by node, so in the demo each step goes to the next taker in turn. The base prices add
  // up to 4,300; a shop with rate 1.2 pays 5,160.
  productTexts: ({ shop, goods, guests }: Business): Job => ({
    title: `${shop}${goods}文案整理与翻译`,
    summary: `把 360 条${goods}介绍整理成统一格式，并给出英文版本。需要熟悉这个类目，术语表由我们提供。`,
    goal: `${guests}不用问客服也能看懂区别，英文版可以直接上架。`,
    standard: '抽查 60 条，错译和漏项合计不超过 2 条，术语与术语表一致。',
    remark: '优先考虑有跨境店铺经验的承接方',
    category: 'copywriting',
    tags: ['文案', '英语翻译'],
    claimStrategy: 'by_node',
    difficulty: 'medium',
    acceptance: 'medium',
    steps: [
      ['中文标题与卖点', '全部条目的标题、卖点与规格，统一用一张表', 5, 1_600, 'hybrid'],
      ['英文稿与术语表', '逐条对应的英文版，附更新后的术语表', 6, 1_800, 'hybrid'],
      ['上架前终校', '校对记录与定稿', 3, 900],
    ],
  }),

  // The standard has a `；` in the middle and a `。` at the end, which makes two acceptance criteria
  // of it. Commas don't split.
  articles: ({ shop, guests }: Business): Job => ({
    title: `${shop}公众号季度推文`,
    summary: `围绕${guests}常问的问题写 8 篇推文，每篇 1,200 字左右，配图由我们提供。`,
    goal: `${guests}读完知道怎么选、怎么用，而不是又看了一篇广告。`,
    standard: '每篇只回答一个问题；数据注明出处，查重低于 10%。',
    category: 'copywriting',
    tags: ['公众号', '写作'],
    claimStrategy: 'by_node',
    difficulty: 'low',
    acceptance: 'low',
    steps: [
      ['选题表', '12 个备选题目与各自的提纲', 2, 600],
      ['前四篇', '四篇定稿，含标题与摘要', 6, 1_800, 'hybrid'],
      ['后四篇', '四篇定稿，含标题与摘要', 6, 1_800, 'hybrid'],
    ],
  }),

  // With `whole_task`, one taker gets both steps in the demo, though they stay separate pieces
  // with their own deliveries.
  brandBook: ({ shop }: Business): Job => ({
    title: `${shop}品牌手册更新与图标补充`,
    summary: '在现有品牌手册上补充 24 个线性图标和两套社交媒体版式，延续原有网格与圆角。',
    goal: '门店、网页和海报看起来出自同一只手，同事自己也能排版。',
    standard: '图标在 16 像素下仍能辨认；版式源文件分层、命名清楚。',
    category: 'design',
    tags: ['品牌', '图标'],
    claimStrategy: 'whole_task',
    difficulty: 'low',
    acceptance: 'low',
    steps: [
      ['图标绘制', '24 个图标的 SVG 与源文件', 6, 3_600],
      ['版式与手册', '两套版式，以及更新后的手册 PDF', 4, 2_400],
    ],
  }),

  // The high acceptance level is what makes the delivery rows ask for evidence.
  prototype: ({ shop, guests }: Business): Job => ({
    title: `${shop}小程序原型设计`,
    summary: `为${guests}设计预约用的小程序原型，包含首页、预约、进度与紧急联系人四个流程，交付可点击原型和标注。`,
    goal: `${guests}第一次打开就能独自约上，不需要旁人教。`,
    standard: '请 5 位真实用户试用，4 位以上能独自完成预约；正文字号不小于 18。',
    remark: '需要线上评审两次',
    category: 'design',
    tags: ['小程序', '原型'],
    claimStrategy: 'whole_task',
    difficulty: 'medium',
    acceptance: 'high',
    steps: [
      ['流程梳理', '四个流程的步骤图与页面清单', 4, 1_800],
      ['可点击原型', '全部页面的原型与交互标注', 11, 4_600],
      ['试用与修改', '试用记录与改后的原型', 6, 2_200],
    ],
  }),

  // The steps add up to 20 days, so once somebody has taken one of them, the demo publishes the
  // task 40 days earlier than it otherwise would.
  dashboard: ({ shop }: Business): Job => ({
    title: `${shop}季度经营数据清洗与看板搭建`,
    summary: '合并三个系统导出的订单与库存数据，清洗重复和缺失的记录，搭建按门店、品类和周汇总的看板。',
    goal: '周一早上打开看板就能开会，不再有人手工拼表。',
    standard: '看板数字与财务月报相差不超过 0.5%；每天 7 点前自动更新。',
    category: 'data',
    tags: ['数据清洗', '看板'],
    claimStrategy: 'by_node',
    difficulty: 'high',
    acceptance: 'medium',
    steps: [
      ['数据合并', '三个来源合成的明细表与字段说明', 4, 2_400, 'ai'],
      ['清洗规则', '去重、补全和纠错的规则与结果', 5, 3_200, 'hybrid'],
      ['看板搭建', '门店、品类和周三个视图', 7, 6_400],
      ['每日更新', '定时任务与失败提醒', 3, 2_200],
      ['交接说明', '一份能照着改的说明和一次讲解', 1, 800],
    ],
  }),

  // Both steps are for agents. Where the taker has a ready one, each delivery comes with a run of
  // its own.
  reviews: ({ shop, guests }: Business): Job => ({
    title: `${shop}顾客评价归类与改进清单`,
    summary: `给近一年 4,000 条${guests}的评价标上主题和情绪，归纳成 20 条能马上做的改进。`,
    goal: '知道下个月先改哪三件事。',
    standard: '抽查 200 条，标签准确率不低于 92%；每条改进附 3 条原话。',
    remark: '数据已脱敏，可直接交给智能体处理',
    category: 'data',
    tags: ['文本分类', '用户反馈'],
    claimStrategy: 'by_node',
    difficulty: 'low',
    acceptance: 'low',
    steps: [
      ['评价打标', '每条评价的主题、情绪与置信度', 2, 1_400, 'ai'],
      ['改进清单', '20 条改进，按影响排序', 2, 1_200, 'ai'],
    ],
  }),

  // Two `；` and a final `。` give three criteria here, and evidence is required as well.
  booking: ({ shop, guests }: Business): Job => ({
    title: `${shop}预约小程序开发`,
    summary: '按确认过的原型开发预约小程序，支持选时段、改期和到店提醒，后台能调整每天的名额。',
    goal: `${guests}不用打电话排队，前台每天少接 40 个电话。`,
    standard: '同一时段不会约超；弱网下提交不重复；代码通过我们的走查。',
    remark: '原型和接口约定已经写好',
    category: 'software',
    tags: ['小程序', '前端', '后端'],
    claimStrategy: 'by_node',
    difficulty: 'high',
    acceptance: 'high',
    steps: [
      ['接口与数据表', '预约、名额与提醒的接口，附测试', 8, 7_800],
      ['预约页面', '首页、选时段与我的预约', 10, 8_600],
      ['提醒与改期', '到店提醒、改期与取消', 6, 5_200],
      ['上线与交接', '审核通过的版本与维护说明', 4, 2_800],
    ],
  }),

  // `whole_delivery` needs exactly one step, because the endpoints for whole deliveries work with
  // the first piece of the task only. A second step would be out of their reach.
  orderScript: ({ shop }: Business): Job => ({
    title: `${shop}订单每日汇总脚本`,
    summary: '每天早上 8 点把三个平台的订单汇总到一张共享表格，缺失和重复的行自动标红。',
    goal: '店长打开表格就能配货，不再复制粘贴。',
    standard: '连续运行 7 天，订单一条不多、一条不少。',
    category: 'software',
    tags: ['自动化', '表格'],
    claimStrategy: 'whole_delivery',
    difficulty: 'medium',
    acceptance: 'low',
    steps: [['汇总脚本', '能定时运行的脚本、配置说明和 7 天的运行记录', 7, 4_200, 'hybrid']],
  }),

  // Only the last step is for an agent. As one user takes the whole task, it is looked for among
  // the agents of the one who also does the first two steps.
  shortVideos: ({ shop, goods }: Business): Job => ({
    title: `短视频脚本与分镜（${shop}）`,
    summary: `围绕${goods}的三种使用场景写 6 条 30 秒脚本，附分镜与字幕文稿。`,
    goal: '拿到就能拍，一天拍完三条。',
    standard: '前 3 秒出现问题，最后 5 秒给出做法；不用绝对化用语。',
    category: 'media',
    tags: ['短视频', '脚本'],
    claimStrategy: 'whole_task',
    difficulty: 'medium',
    acceptance: 'medium',
    steps: [
      ['脚本', '6 条脚本，每条 90 字以内', 3, 1_800],
      ['分镜', '每条 5 至 8 个镜头的草图与说明', 3, 1_900],
      ['字幕文稿', '带时间码的字幕', 1, 800, 'ai'],
    ],
  }),

  // Mixes one agent step with two human ones. Claimed by node, they can go to different users, so
  // only the first taker's agents matter.
  interviews: ({ shop, guests }: Business): Job => ({
    title: `${shop}访谈录音转写与剪辑`,
    summary: `把 5 段${guests}访谈录音转成文字稿，再各剪出一条 3 分钟的音频。`,
    goal: '没空听两小时录音的同事，也能听到用户原话。',
    standard: '文字稿错字率低于 1%；剪辑不改变原意，去掉姓名和电话。',
    category: 'media',
    tags: ['录音转写', '音频剪辑'],
    claimStrategy: 'by_node',
    difficulty: 'low',
    acceptance: 'medium',
    steps: [
      ['录音转写', '带说话人和时间码的文字稿', 1, 700, 'ai'],
      ['文字校对', '校对后的文字稿与要点', 2, 1_000],
      ['音频剪辑', '5 条 3 分钟的音频', 3, 1_600],
    ],
  }),

  // One step again, as `whole_delivery` demands; the table is delivered and judged in one go.
  answers: ({ shop, goods, guests }: Business): Job => ({
    title: `${shop}客服知识库问答整理`,
    summary: `从近三个月的客服记录里归纳${guests}的高频问题，整理成 150 组问答，并标注适用的${goods}。`,
    goal: '新来的客服第一天就能独立回答八成问题。',
    standard: '每组问答不超过 120 字，没有互相矛盾的说法。',
    remark: '客服记录已脱敏',
    category: 'service',
    tags: ['知识库', '客服'],
    claimStrategy: 'whole_delivery',
    difficulty: 'low',
    acceptance: 'low',
    steps: [['问答整理', '150 组问答的表格，附来源编号', 5, 3_200, 'hybrid']],
  }),

  // The longest job with 32 days in all, which moves a taken task 64 days further back.
  events: ({ shop, guests }: Business): Job => ({
    title: `${shop}社群活动策划与执行`,
    summary: `为${guests}的社群策划一个月的活动，每周一次，包含预告、主持和复盘。`,
    goal: '群里除了优惠券，还有大家愿意聊的事。',
    standard: '每次活动 30 人以上参加，复盘在次日中午前交付。',
    category: 'service',
    tags: ['社群', '活动'],
    claimStrategy: 'by_node',
    difficulty: 'medium',
    acceptance: 'medium',
    steps: [
      ['活动方案', '四次活动的主题、流程与物料清单', 4, 1_200],
      ['前两次活动', '主持记录与复盘', 14, 2_000],
      ['后两次活动', '主持记录与复盘', 14, 2_000],
    ],
  }),
};
