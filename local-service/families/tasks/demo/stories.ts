import type { User } from '#local-service/core/users.ts';
import { demoPeople, demoUsers } from '#local-service/demoUsers.ts';
import type { Piece, Stage, Task } from '#local-service/families/tasks/records.ts';
import { type Job, jobs } from './jobs.ts';

/** A task as it stands when the service starts. */
export interface Story extends Job {
  readonly id?: bigint;
  readonly publisher: User;
  readonly mode?: Task['mode'];
  readonly stage?: Stage;
  readonly listed?: boolean;
  readonly daysAgo: number;
  /** Who has taken the first pieces, how far they have come, and why their first version was sent back. */
  readonly taken?: readonly (readonly [User, Piece['progress']?, string?])[];
  /** A node that came later, and is not paid for yet. */
  readonly added?: Job['steps'][number];
}

const { linMu, chenYu, zhouYining, zhaoKe, wangLan } = demoUsers;
const { guQing } = demoPeople;

/** The tasks of which people talk in their conversations. */
export const demoTasks = {
  copywriting: {
    ...jobs.productTexts({ shop: '跨境电商独立站', goods: '商品', guests: '海外买家' }),
    id: 20_481n,
    publisher: linMu,
    daysAgo: 12,
    taken: [
      [chenYu, 'completed'],
      [chenYu, 'submitted', '第 7 条和第 12 条的尺寸缺少单位，请补齐后重新提交。'],
    ],
  },
  dashboard: {
    ...jobs.dashboard({ shop: '', goods: '商品', guests: '店长' }),
    id: 1_961_204_882_017_443_841n,
    publisher: linMu,
    stage: 'accepted',
    daysAgo: 40,
    taken: Array.from({ length: 5 }, () => [zhaoKe, 'completed'] as const),
  },
  elderCare: {
    ...jobs.prototype({ shop: '社区养老服务', goods: '上门服务', guests: '老人' }),
    id: 1_961_204_882_017_443_907n,
    publisher: zhouYining,
    mode: 'private_project',
    daysAgo: 12,
    taken: [[guQing, 'completed'], [guQing]],
  },
  brandBook: {
    ...jobs.brandBook({ shop: '', goods: '', guests: '' }),
    id: 1_961_204_882_017_444_112n,
    publisher: wangLan,
    daysAgo: 1,
  },
  teamArticles: {
    ...jobs.articles({ shop: '团队', goods: '', guests: '新同事' }),
    id: 1_961_204_882_017_444_255n,
    publisher: linMu,
    mode: 'private_project',
    daysAgo: 8,
    taken: [[chenYu, 'completed'], [zhaoKe]],
  },
  interviews: {
    ...jobs.interviews({ shop: '作品集课程', goods: '', guests: '毕业学员' }),
    id: 1_961_204_882_017_444_318n,
    publisher: linMu,
    listed: false,
    daysAgo: 8,
    taken: [[chenYu, 'completed'], [chenYu]],
    added: ['双语字幕', '5 条音频的中英文字幕', 2, 900],
  },
  newcomerAnswers: {
    ...jobs.reviews({ shop: '设计学堂', goods: '网课', guests: '学员' }),
    id: 1_961_204_882_017_444_402n,
    publisher: linMu,
    daysAgo: 9,
    taken: [
      [zhaoKe, 'completed'],
      [wangLan, 'completed'],
    ],
  },
  openDay: {
    ...jobs.events({ shop: '设计学堂', goods: '网课', guests: '学员' }),
    title: '设计学堂开放日策划',
    steps: [
      ['开放日方案', '半天的流程、分工与物料清单', 3, 1_500],
      ['节点 2', '交付物待补充', 2, 0],
    ],
    id: 1_961_204_882_017_444_486n,
    publisher: linMu,
    stage: 'pending_payment',
    daysAgo: 0,
  },
} satisfies Record<string, Story & { readonly id: bigint }>;
