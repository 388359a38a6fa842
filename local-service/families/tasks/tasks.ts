/*
 * Holds the tasks in one array, seeded by the demo market, and offers the lookups and access
 * checks through which they are reached. An endpoint resolves the id in its path to a task, passes
 * it through the check that fits the reader, and shapes the result for the answer. The functions
 * returned beside the endpoints work on the same array and the same records, so a change made
 * through one of them shows in the next read.
 */
import { page } from '#local-service/core/answers.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { foundIn, refuse, refuseFor } from '#local-service/core/refusal.ts';
import { perUser, type User } from '#local-service/core/users.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { im } from '#local-service/families/im/im.ts';
import { reviews } from '#local-service/families/reviews.ts';
import { createCourse } from './course.ts';
import { demoMarket } from './demo/market.ts';
import { marketView, termsOf } from './details.ts';
import { nodePage, offeredTasks, publishedTasks, takenPage } from './lists.ts';
import { categories, type Draft, free, newTask, nodesOf, type PieceOfTask, type Step, standingOf, type Task } from './records.ts';
import { advisedHours, hidingOf, isPublisher, releaseOf, takesPart } from './rights.ts';
import { publisherTurn, taskRow } from './rows.ts';

/** The market, and what publishers and takers read of their tasks. */
export function tasks(core: Core) {
  const { users, clock, inDemo, family } = core;
  const course = createCourse(core);
  // This very array is also handed out as `state.tasks`, so it has to be changed in place and not
  // replaced.
  const all = demoMarket(core, course);
  // One record per user, starting at zero hours. `work` writes to it and `viewing` reads it.
  const workdayOf = perUser(() => ({ hours: 0 }));
  // The chat gets functions, not values, so it asks for the standing of a task at the moment it
  // needs it. Both lead to `taskOf`, which is defined further down: neither may be called before
  // this function has got that far.
  family(im).chat.conversations.hold('task', { standingOf: (id) => standingOf(taskOf(id)), shownTo });
  inDemo(0, () => {
    workdayOf(demoUsers.zhaoKe.id).hours = advisedHours;
  });

  const taskOf = (id: bigint) => foundIn(all, (task) => task.id === id, '任务不存在');

  // Node ids are looked up across all tasks, so a path that names a node does not have to name its
  // task.
  const taskOfNode = (nodeId: bigint) => foundIn(all, (task) => nodesOf(task).some(({ id }) => id === nodeId), '节点不存在');

  const nodeIn = ({ path }: Call) => nodeOf(path.id('nodeId'));
  const nodeOf = (nodeId: bigint): PieceOfTask => {
    const task = taskOfNode(nodeId);
    return {
      task,
      piece: foundIn(nodesOf(task), ({ id }) => id === nodeId, '节点不存在'),
    };
  };

  /** The task, when the market shows it to this user. */
  function shownTo(userId: bigint, id: bigint): Task {
    const task = taskOf(id);
    // The reason for hiding is worked out for this user, and the task is returned only if there is
    // none.
    refuseFor(hidingOf({ task, userId }));
    return task;
  }

  /** The task that the path names, for those who take part in it. */
  function ownTaskIn({ user, path }: Call): Task {
    // A task that does not exist is refused here, before the question of who takes part arises.
    const task = taskOf(path.id('taskId'));
    return takesPart(task, user.id) ? task : refuse(403, '只有任务参与方可以查看');
  }

  /** The task, for its publisher alone. */
  function publishedBy(user: User, id: bigint): Task {
    const task = taskOf(id);
    return isPublisher(task, user.id) ? task : refuse(403, '只有任务发布者可以操作');
  }
  const publishedIn = ({ user, path }: Call) => publishedBy(user, path.id('taskId'));

  function readableIn({ user, path }: Call): Task {
    const task = taskOf(path.id('taskId'));
    // Whoever takes part skips the market's rules, so a taker can go on reading a task that has
    // since been closed or unlisted. Everybody else sees it on the market's terms.
    return takesPart(task, user.id) ? task : shownTo(user.id, task.id);
  }

  const rowOf = (task: Task) => taskRow(task, users.get(task.publisherId));
  // The hours are copied at the time of the call, so a view has to be made afresh after `work` has
  // changed them.
  const viewing = (task: Task, userId: bigint) => ({ task, userId, hoursToday: workdayOf(userId).hours });

  const endpoints: Endpoints = {
    'GET pool/task/page': ({ user, query }) => page(offeredTasks(all, user.id, query), query, rowOf),
    'GET task/mine/page': ({ user, query }) =>
      page(publishedTasks(all, user.id, query), query, (task) => ({ ...rowOf(task), ...publisherTurn(task) })),
    'GET task/undertaken/page': ({ user, query }) => takenPage(all, user.id, query),
    'GET node/mine/page': ({ user, query }) => nodePage(all, user.id, query),
    'GET task/category/list-enabled': () =>
      Object.entries(categories).map(([categoryCode, categoryName]) => ({ categoryCode, categoryName })),

    'GET pool/task/:taskId/task-detail': ({ user, path }) => {
      const task = shownTo(user.id, path.id('taskId'));
      // For anybody but the publisher the list is empty and `latestReview` stays undefined, so the
      // history of reviews is not even fetched.
      const [latestReview] = isPublisher(task, user.id) ? family(reviews).historyOf('task', task.id) : [];
      return marketView(viewing(task, user.id), users.get(task.publisherId), latestReview);
    },
    'GET task/:taskId/terms': (call) => termsOf(readableIn(call), call.user.id, clock.now()),
  };

  return {
    endpoints,
    state: { tasks: all },
    control: {
      /** The task ends before somebody acts on it. */
      close: (taskId: bigint) => course.close(taskOf(taskId)),
      /** The plan grows by a node. */
      extend: (taskId: bigint, step: Step) => course.extend(taskOf(taskId), step).id,
      /** The user has been at work for so long today: long enough to be asked before a claim, or to be refused. */
      work(userId: bigint, hours: number) {
        // Sets the total and does not add to it: after 3 and then 5 the user has worked 5 hours.
        workdayOf(userId).hours = hours;
      },
    },
    course,
    /** Takes up what a publisher has written. */
    add(draft: Draft): Task {
      const task = newTask(draft, core);
      // Put in front and into the same array, so that the holders of `state.tasks` see the new
      // task too.
      all.unshift(task);
      return task;
    },
    taskOf,
    taskOfNode,
    nodeOf,
    nodeIn,
    shownTo,
    viewing,
    ownTaskIn,
    publishedBy,
    publishedIn,
    readableIn,
    // The members are a set, so joining twice leaves one membership.
    join: (taskId: bigint, userId: bigint) => taskOf(taskId).memberIds.add(userId),
    /** Whoever leaves a private project gives back what they have not finished. */
    leave(taskId: bigint, userId: bigint) {
      const task = taskOf(taskId);
      // Worked out while the user is still a member. A hint that speaks against leaving refuses
      // the request before anything has been changed.
      const { pieces, blockHint } = releaseOf(task, userId);
      if (blockHint) refuse(409, blockHint);
      for (const piece of pieces) free(piece);
      task.memberIds.delete(userId);
      // The publisher is told that nodes can be claimed again only when at least one was really
      // given back.
      const what = pieces.length > 0 ? '退出了项目，没有完成的节点可以重新领取' : '退出了项目';
      course.tell(task, { actorId: userId, to: [task.publisherId], title: '成员退出了项目', what });
    },
  };
}
