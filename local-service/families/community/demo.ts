import { hour } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import type { User } from '#local-service/core/users.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import { reviews } from '#local-service/families/reviews.ts';
import { blankPost, type Comment, type Post, type PostForm } from './records.ts';

const { linMu, chenYu, zhouYining, zhaoKe, wangLan } = demoUsers;
const { guQing, xuNuo, heJing, fangNing, jiangXiao, zhengYu, wuTong } = demoPeople;

interface Hand {
  readonly write: (author: User, form?: PostForm) => Post;
  readonly submit: (post: Post) => void;
  readonly comment: (post: Post, author: User, content: string) => Comment;
}

type Reply = readonly [author: User, content: string];

/** What people have written before the start, the newest first, and what others said to it. */
const written: readonly (readonly [hoursAgo: number, author: User, content: string, replies?: readonly Reply[]])[] = [
  [
    3,
    linMu,
    '把周报交给智能体之后，我每周多出半天。关键不是写得快，而是把口径先说清楚：哪些数字算、哪些不算、异常谁来解释。',
    [
      [zhaoKe, '看板的周汇总口径可以再细分到门店。'],
      [wangLan, '能分享一下你写给智能体的说明吗？'],
    ],
  ],
  [
    9,
    chenYu,
    '整理了 40 条家居类目的商品标题，前 60 个字符只放品类和卖点，点击率比原来高了不少。规格放到第二行，客服的问题也少了。',
    [[xuNuo, '我们店照着改了 12 条，退换货咨询确实少了。']],
  ],
  [20, heJing, '养老站的签到从纸质改成小程序，第一周最难的不是老人，是家属不放心。后来我们把“已到站”的提醒发给家属，电话少了一半。'],
  [28, guQing, '小程序的按住说话，松手的那一刻一定要有震动。没有它，老人会以为没录上，再按一次。'],
  [
    41,
    zhouYining,
    '把一项重复工作搬进智能体之前，先手工做三遍，每一遍都记下你犹豫的地方。那些地方就是以后要检查的点。',
    [[linMu, '“犹豫的地方”这个说法太准了。']],
  ],
  [55, jiangXiao, '凌晨四点的烤箱和早上七点的队伍之间，差一张排班表。谁有小店排班的经验？'],
  [70, fangNing, '给孩子写反馈，我会先写他做到了什么，再写下一步。家长看第一句，孩子看第二句。'],
  [92, zhengYu, '今年的萝卜比去年晚了九天。把播种、降水和温度放在一张表里看，才发现晚的是温度。'],
  [118, wangLan, '图标评审的三个问题：缩到 16 像素还认得出吗？旁边放一个旧图标，像一家人吗？去掉它，用户会找不到路吗？'],
  [140, wuTong, '民宿的入住说明改了六版，最后留下的是一张手绘的路线图。'],
];

const readers = [linMu, chenYu, zhouYining, zhaoKe, wangLan, guQing, xuNuo, heJing, fangNing, jiangXiao, zhengYu, wuTong];

/** Posts and comments that have passed their review. Lin Mu also has one that she has not finished. */
export function seedCommunity({ users, clock, inHistory, family }: Core, { write, submit, comment }: Hand) {
  /** The one who signs in here, and will find this among their own. */
  const here = (person: User) => users.get(person.id) ?? person;
  const { approve } = family(reviews).control;
  const now = clock.now();
  for (const [hoursAgo, author, content, replies = []] of written.toReversed()) {
    const post = inHistory(now - hoursAgo * hour, () => {
      const begun = write(here(author), { ...blankPost, content });
      submit(begun);
      approve('post', begun.id);
      return begun;
    });
    for (const [place, [replier, text]] of replies.entries()) {
      inHistory(now - (hoursAgo - (place + 1) * 0.4) * hour, () => approve('comment', comment(post, here(replier), text).id));
    }
    for (const [place, { id }] of readers.entries()) if (id !== author.id && (hoursAgo + place) % 3 === 0) post.likedBy.add(id);
  }
  inHistory(now - 30 * hour, () =>
    write(here(linMu), { ...blankPost, content: '第一次把原型评审录成视频，发现自己说了 17 次“这里应该”。' }),
  );
}
