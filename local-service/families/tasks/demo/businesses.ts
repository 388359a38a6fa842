/*
 * Lists the shops of the demo market, each with the user who publishes for it and the words that
 * fill the job texts. The position in the list matters: the market derives from it which job,
 * price rate and course a shop gets, so moving or inserting a row changes the generated tasks.
 */
import type { User } from '#local-service/core/users.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import type { Business } from './jobs.ts';

/**
 * These users also take tasks in the demo market, where a story's own publisher is left out of its
 * takers.
 */
const { linMu, chenYu, zhouYining, zhaoKe, wangLan } = demoUsers;
const { heJing, guQing, xuNuo, sunZhiyuan, liKai, heQing, sunHe, wuTong, fangNing, jiangXiao, zhengYu } = demoPeople;

/** Who publishes tasks, and what for. */
export const businesses: readonly (Business & { readonly publisher: User })[] = [
  business(xuNuo, '家居独立站', '收纳用品', '海外买家'),
  business(zhaoKe, '连锁咖啡店', '咖啡豆', '会员'),
  business(linMu, '设计学堂', '网课', '学员'),
  business(heJing, '社区养老站', '上门服务', '老人和家属'),
  business(wangLan, '香氛工作室', '香薰蜡烛', '送礼的顾客'),
  business(sunHe, '灯具厂', '护眼台灯', '学生家长'),
  business(zhouYining, '口腔诊所', '护理项目', '复诊患者'),
  business(liKai, '原创潮鞋店', '球鞋', '学生顾客'),
  business(chenYu, '露营装备店', '帐篷与炊具', '露营新手'),
  business(heQing, '社区宠物医院', '体检套餐', '养宠家庭'),
  business(linMu, '协作软件', '模板', '企业客户'),
  business(wuTong, '湖边民宿', '客房', '周末住客'),
  business(sunZhiyuan, '日文书店', '绘本', '年轻父母'),
  business(fangNing, '少儿编程班', '体验课', '家长'),
  business(wangLan, '街角花店', '花束', '订花的顾客'),
  business(guQing, '羽毛球馆', '课程', '球友'),
  business(zhengYu, '有机农场', '蔬果礼盒', '订菜家庭'),
  business(liKai, '坚果零食店', '坚果礼盒', '老顾客'),
  business(zhouYining, '同城冷链', '配送服务', '商户'),
  business(jiangXiao, '手工烘焙店', '欧包与蛋糕', '街坊'),
];

/**
 * A hoisted declaration, because the list above calls it while the module is still loading.
 */
function business(publisher: User, shop: string, goods: string, guests: string) {
  return { publisher, shop, goods, guests };
}
