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
  /** Who has taken the first pieces, and how far they have come. */
  readonly taken?: readonly (readonly [User, Piece['progress']?])[];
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
      [chenYu, 'submitted'],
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
  },
} satisfies Record<string, Story & { readonly id: bigint }>;
