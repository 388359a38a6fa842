import { day } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import type { User } from '#local-service/core/users.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { listings } from '#local-service/families/agents/listings.ts';
import type { OrderCourse } from './orderCourse.ts';
import type { ServiceOrder } from './records.ts';

const { linMu, chenYu, zhouYining, zhaoKe, wangLan } = demoUsers;
const { guQing, sunZhiyuan } = demoPeople;

/** Orders at every stage of their way, most of which wait for one of the demo accounts. */
export function seedServiceOrders({ clock, inHistory, family }: Core, course: OrderCourse) {
  const offered = family(listings).state.listings;
  const now = clock.now();
  const later = (daysAgo: number, act: () => void) => inHistory(now - daysAgo * day, act);

  function begin(daysAgo: number, buyer: User, seller: User, requirement: string): ServiceOrder {
    const listing = offered.find(({ agent }) => agent.ownerUserId === seller.id);
    if (!listing) throw new Error(`The demo has no service of ${seller.profile.nickname}.`);
    return inHistory(now - daysAgo * day, () => course.request(buyer.id, listing, requirement));
  }
  const quote = (daysAgo: number, order: ServiceOrder, cents: bigint, acceptanceCriteria: string) =>
    later(daysAgo, () =>
      course.quote(order, { cents, validUntil: now + 5 * day, deliveryDays: 7, includedRevisions: 1, acceptanceCriteria }),
    );
  const buy = (daysAgo: number, order: ServiceOrder) =>
    later(daysAgo, () => {
      course.confirm(order);
      course.pay(order);
    });

  const review = begin(12, linMu, guQing, '走查预约小程序的登录与支付两条流程，按影响列出问题。');
  quote(11.8, review, 36_000n, '每条问题都有位置、影响与改法。');
  buy(11.5, review);
  later(10, () => course.deliverWork(review, '共 17 条问题，前 4 条会影响支付。'));
  later(9, () => {
    const delivery = review.deliveries.at(-1);
    if (delivery) course.accept(review, delivery);
  });

  const interviews = begin(4, wangLan, zhouYining, '六段用户访谈的转写稿，每段约 40 分钟，整理成带时间点的纪要。');
  quote(3.8, interviews, 54_000n, '每段都有时间点；人名和数字与录音一致。');
  buy(3.5, interviews);
  later(1, () => course.deliverWork(interviews, '六份纪要，结论与待办列在每份的开头。'));

  const contract = begin(1.5, zhaoKe, sunZhiyuan, '一份 12 页的英文采购合同，译成中文并列出术语。');
  quote(1, contract, 42_000n, '数字、日期与义务条款逐条核对。');

  begin(0.2, chenYu, zhouYining, '两段供应商访谈，想要结论、分歧与待办。');
}
