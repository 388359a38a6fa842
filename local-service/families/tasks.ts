import type { Endpoints } from '#local-service/core/family.ts';
import { found } from '#local-service/core/refusal.ts';
import { demoUsers } from '#local-service/demoUsers.ts';

const { linMu, zhouYining, wangLan } = demoUsers;

/** What a conversation can tell of the tasks it belongs to. */
export const demoTasks = {
  copywriting: {
    id: 20_481n,
    publisher: linMu,
    title: '跨境电商独立站商品文案整理与翻译',
    description: '整理 360 条家居与收纳类商品标题和五点描述，译成英文，术语与共享表格保持一致。',
  },
  dashboard: {
    id: 1_961_204_882_017_443_841n,
    publisher: linMu,
    title: '季度经营数据清洗与看板搭建',
    description: '合并三个门店系统的流水，去重、补全品类后搭建每日更新的经营看板。',
  },
  elderCare: {
    id: 1_961_204_882_017_443_907n,
    publisher: zhouYining,
    title: '社区养老服务小程序原型设计',
    description: '为社区养老站设计老人端与家属端的核心流程原型，字号和对比度按适老化要求。',
  },
  brandBook: {
    id: 1_961_204_882_017_444_112n,
    publisher: wangLan,
    title: '品牌手册更新与图标补充',
    description: '在现有网格上补充 24 个业务图标，并更新品牌手册的色彩与版式章节。',
  },
};

/** The market's view of a task. */
export function tasks() {
  const endpoints: Endpoints = {
    'GET pool/task/:taskId/task-detail': ({ path }) => {
      const { publisher, ...task } = found(taskOf(path.id('taskId')), '任务不存在或已下架');
      return { ...task, taskId: task.id, publisherUserId: publisher.id, publisherName: publisher.profile.nickname };
    },
  };
  return { endpoints };
}

export const taskOf = (taskId: bigint) => Object.values(demoTasks).find(({ id }) => id === taskId);
