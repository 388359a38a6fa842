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

function person(id: bigint, mobile: string, password: string, about: Omit<Profile, 'avatarUrl' | 'timezone'>): User {
  return { id, mobile, password, profile: { ...about, avatarUrl: `/profile/avatar/${id}`, timezone: 'Asia/Shanghai' } };
}
