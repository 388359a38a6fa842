import { page } from '#local-service/core/answers.ts';
import { hour, timeText } from '#local-service/core/clock.ts';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { im } from '#local-service/families/im/im.ts';

interface Todo {
  readonly id: bigint;
  readonly title: string;
  readonly summary: string;
  readonly conversationId?: bigint;
  readonly createdAt: number;
  readonly dueAt?: number;
  /** 0 open, 1 done, 2 taken back. */
  status: 0 | 1 | 2;
  changedAt: number;
}

const after = { done: 1, cancel: 2, reopen: 0 } as const;

/** What somebody has to do out of what was said to them. All other waiting work is counted where it waits. */
export function todos({ clock, newId, family }: Core) {
  const todosOf = perUser((): Todo[] => []);
  const { conversations } = family(im).chat;

  function add(userId: bigint, todo: Pick<Todo, 'title' | 'summary' | 'conversationId' | 'dueAt'>, createdAt = clock.now()): Todo {
    const added: Todo = { id: newId(), ...todo, createdAt, changedAt: createdAt, status: 0 };
    todosOf(userId).unshift(added);
    return added;
  }

  const { linMu, chenYu, zhaoKe } = demoUsers;
  const withChen = conversations.direct(linMu.id, chenYu.id)?.id;
  const now = clock.now();
  const sketches = { title: '确认看板配色', summary: '赵可：看板的配色想换一下，现在的红色太像报警了。' };
  add(linMu.id, { ...sketches, conversationId: conversations.direct(linMu.id, zhaoKe.id)?.id }, now - 50 * hour);
  const pages = {
    title: '把家居类目的 20 条发给许诺',
    summary: '陈屿：今天下班前给你。',
    conversationId: withChen,
    dueAt: now + 20 * hour,
  };
  add(linMu.id, pages, now - 6 * hour);
  add(chenYu.id, { title: '交出家居类目的 20 条', summary: '林沐：我想和许诺一起过一遍。', conversationId: withChen }, now - 6 * hour);

  const row = ({ id, title, summary, conversationId, createdAt, dueAt, status, changedAt }: Todo) => ({
    ...{ id, title, summary, conversationId, status, category: 'im_message' },
    dueAt: dueAt && timeText(dueAt),
    createTime: timeText(createdAt),
    updateTime: timeText(changedAt),
  });

  const endpoints: Endpoints = {
    'GET todo/page': ({ user, query }) => {
      // There are two views: `pending`, which is also the default, lists the open ones; any other
      // value lists done and taken back together.
      const isPending = query.text('status', 'pending') === 'pending';
      const asked = todosOf(user.id).filter(({ status }) => (status === 0) === isPending);
      return page(asked, query, row);
    },
    'POST todo/:id/action': ({ user, path, body }) => {
      const todo = foundIn(todosOf(user.id), ({ id }) => id === path.id('id'), '待办不存在');
      const action = body.text('action');
      if (action !== 'done' && action !== 'cancel' && action !== 'reopen') return refuse(400, '操作无效');
      return void Object.assign(todo, { status: after[action], changedAt: clock.now() });
    },
  };
  return { endpoints, control: { add } };
}
