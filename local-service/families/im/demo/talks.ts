import type { User } from '#local-service/core/users.ts';
import { demoAppointments } from '#local-service/demoAppointments.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import type { Business, Collaboration, Conversation, Role } from '#local-service/families/im/records.ts';
import { demoTasks } from '#local-service/families/tasks/demo/stories.ts';
import { glossary, screenSketch, translations } from './files.ts';
import { smallTalk } from './smallTalk.ts';

/** A conversation as it stands when the service starts. */
export interface Talk extends Partial<Pick<Conversation, 'title' | 'description' | 'business' | 'customerId' | 'firstSeq'>> {
  readonly bridgeType: Conversation['bridgeType'];
  readonly members: readonly (readonly [User, Role?])[];
  /** How many minutes ago the last line was written. */
  readonly ended: number;
  readonly lines: readonly Line[];
  /** What is written while one looks on, so many seconds after the start. */
  readonly next?: readonly (readonly [seconds: number, speaker: User, content: string])[];
  /** How many of the last lines a member has not read yet. */
  readonly unread?: readonly (readonly [User, number])[];
  readonly pinnedBy?: User;
  readonly mutedBy?: User;
}

type Line = readonly [speaker: User, content: string, more?: More];

interface More {
  readonly contentType?: 'system';
  /** The place of the line that this one answers. */
  readonly answers?: number;
  readonly reactions?: readonly (readonly [User, string])[];
  readonly announced?: boolean;
  readonly businessCard?: Business & { readonly summary: string };
  readonly collaboration?: Omit<Collaboration, 'id' | 'dueAt'>;
  readonly file?: { readonly name: string; readonly mimeType: string; readonly bytes: Uint8Array<ArrayBuffer> };
}

const { linMu, chenYu, zhouYining, zhaoKe, wangLan } = demoUsers;
const { heJing, guQing, xuNuo } = demoPeople;
const notice = { contentType: 'system' } as const;
const taskOf = ({ id, title }: (typeof demoTasks)[keyof typeof demoTasks], status: string) => ({ type: 'task', id, title, status });

/** What the accounts are invited to, with a conversation of its own. */
export const projectSpace: Business = taskOf(demoTasks.elderCare, '进行中');
export const iconReview: Business = { type: 'appointment', ...demoAppointments.iconReview };

export const talks: readonly Talk[] = [
  {
    bridgeType: 'task',
    title: '跨境商品文案整理 · 任务群',
    business: taskOf(demoTasks.copywriting, '履约中'),
    members: [[linMu, 'owner'], [chenYu, 'node_owner'], [zhouYining, 'admin'], [zhaoKe], [xuNuo]],
    ended: 6,
    unread: [
      [linMu, 3],
      [zhaoKe, 5],
    ],
    next: [[25, xuNuo, '术语表我过了一遍，只有 “moisture-proof” 那条想再商量一下。']],
    pinnedBy: linMu,
    lines: [
      [linMu, '林沐创建了任务群', notice],
      [linMu, '大家好，这一单一共 360 条商品，分三个节点交付。素材和旧标题都在共享表格里。'],
      [linMu, '术语以共享表格第三版为准，节点交付前先自查一遍。', { announced: true }],
      [chenYu, '收到，我先从收纳类目开始。'],
      [xuNuo, '尺码信息以后台导出的为准，旧标题里有几条是错的。', { reactions: [[chenYu, 'thanks']] }],
      [zhouYining, '周以宁邀请许诺加入了任务群', notice],
      [chenYu, '英文稿里的颜色名统一用小写可以吗？'],
      [xuNuo, '可以，站内筛选也是小写。', { answers: 6 }],
      [
        chenYu,
        '第一批 120 条商品标题已经整理完，尺码和材质统一放在后半段，前 60 个字符只留品类和卖点。',
        {
          reactions: [
            [zhouYining, 'like'],
            [xuNuo, 'like'],
            [linMu, 'thanks'],
          ],
        },
      ],
      [linMu, '很好，按这个顺序继续。第二批从家居类目开始，周五前先给我看 20 条样稿。', { answers: 8 }],
      [chenYu, '术语对照表-v3.pdf', { file: { name: '术语对照表-v3.pdf', mimeType: 'application/pdf', bytes: glossary } }],
      [
        zhouYining,
        '节点二 · 英文稿与术语表',
        {
          businessCard: {
            ...taskOf(demoTasks.copywriting, '待验收'),
            title: '节点二 · 英文稿与术语表',
            summary: '交付 V2 待验收，金额 ¥1,800。',
          },
        },
      ],
      [zhaoKe, '表格里的点击率我每周一更新一次，标题改动前后可以直接对比。'],
      [chenYu, '好的，谢谢！'],
      [chenYu, '商品文案-英文稿-V2.csv', { file: { name: '商品文案-英文稿-V2.csv', mimeType: 'text/csv', bytes: translations } }],
      [chenYu, '第二节点的英文稿已上传，请核对术语表。'],
    ],
  },
  {
    bridgeType: 'service',
    title: '云 FDE · 周以宁',
    customerId: linMu.id,
    members: [[linMu], [zhouYining]],
    ended: 32,
    unread: [[linMu, 1]],
    lines: [
      [linMu, '我们每周要把三个平台的订单汇总成一张表，现在是手工复制，能不能交给智能体？'],
      [zhouYining, '可以。先确认两件事：三个平台都能导出表格吗？汇总后谁来看？'],
      [linMu, '都能导出，格式不太一样。汇总表给店长和财务看。'],
      [zhouYining, '明白。我先用上周的数据跑一遍，把字段对齐的规则写清楚，你确认后再固定下来。'],
      [linMu, '好，样例我放在网盘了。'],
      [zhouYining, '样例看过了，字段都能对上。店长和财务要看的列一样吗？'],
    ],
  },
  {
    bridgeType: 'group',
    title: '养老服务小程序原型',
    description: '老人端与家属端的流程、字号和对比度，都先在这里定。',
    members: [[zhouYining, 'owner'], [linMu, 'admin'], [guQing, 'moderator'], [heJing], [wangLan], [chenYu]],
    ended: 49,
    unread: [
      [linMu, 12],
      [chenYu, 4],
    ],
    next: [
      [60, heJing, '刚问了两位阿姨，都说按钮这么大正好。'],
      [68, guQing, '太好了，那尺寸就定下来。'],
    ],
    lines: [
      [zhouYining, '周以宁创建了群聊', notice],
      [heJing, '各位老师好，我们站里有 86 位常来的老人，六成会用微信，但很少用小程序。'],
      [
        linMu,
        '那首页只留三件事：叫人、吃药、活动。其他都放到第二层。',
        {
          reactions: [
            [heJing, 'like'],
            [guQing, 'like'],
          ],
        },
      ],
      [heJing, '“叫人”最好不用打字，按住就能说话。'],
      [guQing, '按住说话没问题，我这边需要一个最长时长，60 秒够吗？'],
      [heJing, '够了，一般十几秒。'],
      [zhouYining, '首页流程.png', { file: { name: '首页流程.png', mimeType: 'image/png', bytes: screenSketch } }],
      [wangLan, '对比度我按 7:1 调了一版，按钮文字最小 20 号。'],
      [
        zhouYining,
        '下周二走访时间',
        { collaboration: { type: 'poll', title: '下周二走访，几点合适？', itemCount: 6, completedCount: 4, status: 'open' } },
      ],
      [heJing, '上午老人精神好一些，建议 9 点半。'],
      [guQing, '我可以。'],
      [wangLan, '我下午有评审，上午可以。'],
      [
        guQing,
        '走访前要准备的东西',
        { collaboration: { type: 'checklist', title: '走访前准备', itemCount: 5, completedCount: 2, status: 'open' } },
      ],
      [heJing, '我准备签到表和水。'],
      [chenYu, '访谈提纲我来写，今晚发出来。'],
      [zhouYining, '我把首页流程改成三步，大家看一下。@林沐 药盒提醒那一步想听听你的意见。'],
    ],
  },
  {
    bridgeType: 'friend',
    members: [[linMu], [chenYu]],
    ended: 78,
    lines: [
      [linMu, '样稿我看了，第 7 条的 “space-saving” 重复了两次。'],
      [chenYu, '确实，我改成 “fits narrow shelves”。', { answers: 0 }],
      [linMu, '这个好，读起来也更具体。', { reactions: [[chenYu, 'heart']] }],
      [chenYu, '家居类目的 20 条今天能给你，格式和第一批一样。'],
      [linMu, '几点左右？我想和许诺一起过一遍。'],
      [chenYu, '好的，今天下班前给你。'],
    ],
  },
  {
    bridgeType: 'appointment',
    title: 'AP-1024 预约群',
    business: { type: 'appointment', ...demoAppointments.interfaceReview },
    members: [[linMu], [wangLan, 'owner']],
    ended: 1_460,
    lines: [
      [wangLan, '预约已确认，周三下午两点开始。请先把要看的页面列出来。'],
      [linMu, '一共九个页面，链接在预约说明里。重点是列表页的层级。'],
      [wangLan, '走查记录写好了，共 23 条，按影响排序。前 6 条建议这周改。'],
      [linMu, '很清楚，谢谢！我先让同事确认第 2 条和第 5 条。'],
      [wangLan, '服务者已提交交付 V2，请在 3 天内验收。', notice],
    ],
  },
  {
    bridgeType: 'friend',
    members: [[linMu], [zhaoKe]],
    ended: 2_900,
    mutedBy: linMu,
    lines: [
      [zhaoKe, '看板的配色想换一下，现在的红色太像报警了。'],
      [linMu, '换成橙色试试，只有跌幅超过两成才用红色。'],
      [zhaoKe, '看板草图.png', { file: { name: '看板草图.png', mimeType: 'image/png', bytes: screenSketch } }],
    ],
  },
  {
    bridgeType: 'task',
    title: '经营数据看板 · 任务群',
    business: taskOf(demoTasks.dashboard, '待评价'),
    members: [[linMu, 'owner'], [zhaoKe, 'node_owner'], [chenYu], [guQing]],
    ended: 4_300,
    lines: [
      ...Array.from({ length: 640 }, (_, index): Line => [[zhaoKe, linMu, zhaoKe, guQing, chenYu][index % 5] ?? linMu, smallTalk(index)]),
      [linMu, '整单已最终确认，可以进入双方评价与归档。', notice],
    ],
  },
  {
    // Its places in the conversation are numbers that a window must not round.
    bridgeType: 'friend',
    firstSeq: 9_007_199_254_740_993n,
    members: [[linMu], [wangLan]],
    ended: 11_500,
    lines: [
      [wangLan, '图标的源文件已经放进共享文件夹，一共 24 个。'],
      [linMu, '收到，尺寸都对。尾款今天付。'],
      [wangLan, '谢谢，尾款已经收到。'],
    ],
  },
  {
    bridgeType: 'friend',
    members: [[chenYu], [zhouYining]],
    ended: 180,
    unread: [[chenYu, 1]],
    lines: [
      [chenYu, '上次说的术语校对助手，能直接读共享表格吗？'],
      [zhouYining, '能，只读权限就够。我把配置步骤写成了三步，你照着试一下。'],
    ],
  },
  {
    bridgeType: 'friend',
    members: [[chenYu], [zhaoKe]],
    ended: 1_700,
    lines: [
      [zhaoKe, '标题改版前后的点击率出来了，收纳类涨了 18%。'],
      [chenYu, '这么多！那家居类也按这个写法来。', { reactions: [[zhaoKe, 'laugh']] }],
    ],
  },
  {
    bridgeType: 'group',
    title: '周四羽毛球',
    members: [[zhaoKe, 'owner'], [chenYu], [zhouYining], [wangLan], [guQing]],
    ended: 320,
    unread: [[wangLan, 2]],
    lines: [
      [zhaoKe, '赵可创建了群聊', notice],
      [zhaoKe, '这周四老地方，七点到九点，两片场地。'],
      [guQing, '+1'],
      [chenYu, '我晚到半小时。'],
      [zhouYining, '出差，下周见。'],
      [zhaoKe, '那先订一片，人多再加。'],
    ],
  },
  {
    bridgeType: 'task',
    title: '社区养老小程序 · 项目群',
    business: projectSpace,
    members: [
      [zhouYining, 'owner'],
      [guQing, 'node_owner'],
    ],
    ended: 400,
    lines: [
      [zhouYining, '周以宁创建了项目群', notice],
      [guQing, '按住说话的原型可以点了，链接在项目资料里。'],
      [zhouYining, '很顺手。下周走访时直接给老人试。'],
    ],
  },
  {
    bridgeType: 'appointment',
    title: 'AP-1031 预约群',
    business: iconReview,
    members: [[wangLan, 'owner'], [guQing]],
    ended: 900,
    lines: [[wangLan, '图标评审定在周五上午，稿子提前一天发。']],
  },
];
