import type { Profile, User } from '#local-service/core/users.ts';

/** The accounts to sign in with. The people, their numbers and passwords are made up. */
export const demoUsers = {
  linMu: person(10_086n, '13800138000', 'Mulin@2025', {
    nickname: '林沐',
    gender: 2,
    regionCode: '上海市徐汇区',
    bio: '专注产品设计与协作',
  }),
  chenYu: person(1_957_342_881_540_210_689n, '13800138001', 'Chenyu@2025', {
    nickname: '陈屿',
    gender: 1,
    regionCode: '浙江省杭州市',
    bio: '跨境商品文案与翻译，熟悉家居与收纳类目',
  }),
  zhouYining: person(1_957_342_881_540_210_702n, '13800138002', 'Yining@2025', {
    nickname: '周以宁',
    gender: 2,
    regionCode: '广东省深圳市',
    bio: '云 FDE 服务者，把业务流程搬进智能体',
  }),
  zhaoKe: person(20_483n, '13800138003', 'Zhaoke@2025', {
    nickname: '赵可',
    gender: 1,
    regionCode: '四川省成都市',
    bio: '数据清洗、报表与经营看板',
  }),
  wangLan: person(1_957_342_881_540_211_530n, '13800138004', 'Wanglan@2025', {
    nickname: '王岚',
    gender: 2,
    regionCode: '北京市朝阳区',
    bio: '品牌与视觉，常年发布设计任务',
  }),
} satisfies Record<string, User>;

/** What each of them is in the middle of when a demo begins. */
export const demoSituations: readonly (readonly [user: User, situation: string])[] = [
  [demoUsers.linMu, '发布任务：有交付待验收，有任务待付款，云 FDE 的方案待确认'],
  [demoUsers.chenYu, '承接任务：一版交付被退回，预约待确认，买来的智能体服务正在交付'],
  [demoUsers.zhouYining, '云 FDE：一位客户在试用，一位在等接待；有一张智能体委托待报价'],
  [demoUsers.zhaoKe, '数据与看板：一个节点有争议，提现待确认收款，一份报价待确认'],
  [demoUsers.wangLan, '品牌设计：服务交付待验收，云 FDE 待试用，手表刚刚报警'],
];

/** Others whom they meet. One can sign in as them too; while nobody does, they act by themselves. */
export const demoPeople = {
  heJing: person(20_911n, '13900139001', 'Hejing@2025', {
    nickname: '何静',
    gender: 2,
    regionCode: '上海市静安区',
    bio: '社区养老站站长',
  }),
  guQing: person(1_957_342_881_540_211_846n, '13900139002', 'Guqing@2025', {
    nickname: '顾清',
    gender: 1,
    regionCode: '江苏省南京市',
    bio: '前端与小程序开发，接过 40 多个节点',
  }),
  xuNuo: person(1_957_342_881_540_211_902n, '13900139003', 'Xunuo@2025', {
    nickname: '许诺',
    gender: 2,
    regionCode: '浙江省宁波市',
    bio: '家居独立站运营',
  }),
  sunZhiyuan: person(20_934n, '13900139004', 'Zhiyuan@2025', {
    nickname: '孙志远',
    gender: 1,
    regionCode: '湖北省武汉市',
    bio: '自由译者，英语与日语',
  }),
  liKai: person(1_957_342_881_540_212_077n, '13900139005', 'Likai@2025', {
    nickname: '李凯',
    gender: 1,
    regionCode: '河北省石家庄市',
    bio: '店铺代运营，价格可谈',
  }),
  heQing: person(1_957_342_881_540_212_316n, '13900139006', 'Heqing@2025', {
    nickname: '何清',
    gender: 2,
    regionCode: '江苏省苏州市',
    bio: '社区宠物医院院长',
  }),
  sunHe: person(20_958n, '13900139007', 'Sunhe@2025', {
    nickname: '孙禾',
    gender: 1,
    regionCode: '广东省佛山市',
    bio: '做护眼台灯，也写使用说明',
  }),
  wuTong: person(1_957_342_881_540_212_430n, '13900139008', 'Wutong@2025', {
    nickname: '吴桐',
    gender: 1,
    regionCode: '云南省大理市',
    bio: '湖边民宿主人',
  }),
  fangNing: person(1_957_342_881_540_212_558n, '13900139009', 'Fangning@2025', {
    nickname: '方宁',
    gender: 2,
    regionCode: '福建省厦门市',
    bio: '少儿编程老师，带 12 个小班',
  }),
  jiangXiao: person(20_972n, '13900139010', 'Jiangxiao@2025', {
    nickname: '蒋晓',
    gender: 2,
    regionCode: '天津市和平区',
    bio: '手工烘焙，每天四点起床',
  }),
  zhengYu: person(1_957_342_881_540_212_694n, '13900139011', 'Zhengyu@2025', {
    nickname: '郑予',
    gender: 1,
    regionCode: '山东省潍坊市',
    bio: '有机农场与蔬果配送',
  }),
} satisfies Record<string, User>;

function person(id: bigint, mobile: string, password: string, about: Omit<Profile, 'avatarUrl' | 'timezone'>): User {
  return { id, mobile, password, profile: { ...about, avatarUrl: `/profile/avatar/${id}`, timezone: 'Asia/Shanghai' } };
}
