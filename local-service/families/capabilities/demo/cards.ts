import { day } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import { found } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';
import { demoAppointments } from '#local-service/demoAppointments.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { blankSnapshot, type Capability, type Snapshot } from '#local-service/families/capabilities/records.ts';
import { caseMedia } from '#local-service/families/casePictures.ts';
import { reviews } from '#local-service/families/reviews.ts';

const { linMu, chenYu, zhaoKe, wangLan, zhouYining } = demoUsers;
const { guQing, sunZhiyuan } = demoPeople;

interface Offer {
  readonly id: bigint;
  readonly owner: User;
  readonly name: string;
  readonly about: string;
  readonly tags: readonly string[];
  readonly price: number;
  readonly unit?: string;
  readonly days: number;
  readonly nature?: number;
  readonly deliverables: readonly string[];
  readonly criteria: readonly string[];
  readonly exclusions: readonly string[];
  /** Drawings of earlier work. */
  readonly cases?: readonly string[];
}

/** What stands in the market before the start. */
const offers: readonly Offer[] = [
  {
    id: 1_961_204_882_017_460_001n,
    owner: chenYu,
    name: '独立站商品文案与翻译服务',
    about: '按品类整理中英文商品文案，标题前半段写清品类与卖点，规格和单位全站一致。交付后包含一次集中修改。',
    tags: ['文案', '翻译', '跨境电商'],
    price: 1_800,
    days: 7,
    deliverables: ['200 条商品的中英文案', '共享术语表'],
    criteria: ['标题前 60 个字符含品类与卖点', '规格单位写法一致'],
    exclusions: ['商品图片处理'],
    cases: ['listing', 'letter'],
  },
  {
    id: 1_961_204_882_017_460_002n,
    owner: wangLan,
    name: demoAppointments.interfaceReview.title,
    about: '两小时内逐页走查品牌界面的层级、间距和色彩，当场说明理由，会后给出按影响排序的问题清单。',
    tags: ['界面设计', '品牌', '走查'],
    price: 600,
    unit: 'once',
    days: 3,
    deliverables: ['问题清单，按影响排序', '两处示范修改稿'],
    criteria: ['每条问题都有截图和改法'],
    exclusions: ['全部页面的重新设计'],
    cases: ['screens'],
  },
  {
    id: 1_961_204_882_017_460_003n,
    owner: linMu,
    name: '小程序流程与原型评审',
    about: '从用户第一次打开到完成一件事，逐步评审小程序的流程与原型，指出会让人停下来的地方并给出改法。',
    tags: ['产品设计', '小程序', '原型'],
    price: 800,
    days: 5,
    deliverables: ['评审记录', '修改后的关键流程图'],
    criteria: ['覆盖约定的全部流程'],
    exclusions: ['视觉稿'],
    cases: ['steps', 'screens'],
  },
  {
    id: 1_961_204_882_017_460_004n,
    owner: zhaoKe,
    name: '经营数据看板搭建',
    about: '把订单、库存和投放数据清洗到同一口径，搭一个每天自动更新的经营看板，并写清每个指标怎么算。',
    tags: ['数据清洗', '报表', '看板'],
    price: 2_400,
    days: 10,
    nature: 2,
    deliverables: ['看板', '指标说明', '数据清洗脚本'],
    criteria: ['指标与抽样账目一致'],
    exclusions: ['历史数据补录'],
    cases: ['dashboard'],
  },
  {
    id: 1_961_204_882_017_460_005n,
    owner: guQing,
    name: '小程序页面开发（单页）',
    about: '按已确认的设计稿开发一个小程序页面，含加载、空和出错的状态，在常见机型上走通后交付源代码。',
    tags: ['开发', '小程序', '前端'],
    price: 900,
    days: 4,
    deliverables: ['页面源代码', '自测记录'],
    criteria: ['与设计稿一致，常见机型可用'],
    exclusions: ['后端接口'],
  },
  {
    id: 1_961_204_882_017_460_006n,
    owner: sunZhiyuan,
    name: '英语商务信函翻译',
    about: '中英互译商务往来邮件与合同附件，保留语气与专有名词，标出原文有歧义的地方并给出两种译法。',
    tags: ['翻译', '英语', '商务'],
    price: 200,
    unit: 'once',
    days: 1,
    deliverables: ['译文', '术语说明'],
    criteria: ['数字、日期和专有名词与原文一致'],
    exclusions: ['公证与认证翻译'],
    cases: ['letter'],
  },
  {
    id: 1_961_204_882_017_460_007n,
    owner: zhouYining,
    name: '业务流程搬进智能体',
    about: '用半天梳理一项重复的工作，把它拆成智能体可以执行的步骤，配好工具与检查点，陪跑到第一次成功。',
    tags: ['智能体', '流程', '自动化'],
    price: 3_000,
    days: 14,
    nature: 1,
    deliverables: ['流程说明', '可运行的智能体配置', '一次陪跑'],
    criteria: ['同一份资料连续三次结果一致'],
    exclusions: ['第三方平台费用'],
  },
  {
    id: 1_961_204_882_017_460_008n,
    owner: wangLan,
    name: demoAppointments.iconReview.title,
    about: '一小时内评审一套图标的网格、粗细与含义是否一致，逐个说明去留，并给出补充图标的绘制规则。',
    tags: ['图标', '视觉', '评审'],
    price: 300,
    unit: 'hour',
    days: 2,
    deliverables: ['逐个图标的意见'],
    criteria: ['每个图标都有结论'],
    exclusions: ['图标重绘'],
    cases: ['icons', 'screens', 'listing'],
  },
];

const snapshotOf = ({
  name,
  about,
  tags,
  price,
  unit = 'package',
  days,
  nature = 0,
  deliverables,
  criteria,
  exclusions,
  cases = [],
}: Offer): Snapshot => ({
  ...blankSnapshot,
  capabilityName: name,
  capabilityDesc: about,
  tags,
  natureType: nature,
  referencePrice: String(price),
  availableTimeText: '工作日 10:00–19:00',
  responseSlaMin: 30,
  media: caseMedia(cases),
  servicePackage: {
    ...blankSnapshot.servicePackage,
    packageName: '标准包',
    packageDesc: about,
    priceAmount: String(price),
    priceUnit: unit,
    deliveryDays: String(days),
    revisionCount: '2',
    deliverables,
    acceptanceStandards: criteria,
    requirements: ['目标说明和参考资料'],
    exclusions,
  },
});

interface Cards {
  readonly add: (owner: User, snapshot: Snapshot, id?: bigint) => Capability;
  readonly sendToReview: (capability: Capability) => unknown;
  readonly list: (capability: Capability) => void;
}

/** Cards that were written, approved and listed before the start. Lin Mu also has one that she has only begun. */
export function seedCapabilities({ users, clock, inHistory, family }: Core, { add, sendToReview, list }: Cards) {
  const { approve } = family(reviews).control;
  const now = clock.now();
  /** As this service knows them. */
  const ownerOf = ({ id }: User) => found(users.get(id), '用户不存在');
  for (const [index, offer] of offers.entries()) {
    inHistory(now - (offers.length - index) * 4 * day, () => {
      const capability = add(ownerOf(offer.owner), snapshotOf(offer), offer.id);
      sendToReview(capability);
      approve('capability', capability.id);
      approve('package', capability.pack.id);
      list(capability);
    });
  }
  add(
    ownerOf(linMu),
    { ...blankSnapshot, capabilityName: '一对一产品作品集辅导', tags: ['产品设计', '作品集'] },
    1_961_204_882_017_460_020n,
  );
}
