import type { Page } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { type TodoAction, type TodoItem, type TodoScope, todoApi } from './todoApi.ts';

interface TodoPlace {
  readonly scope: TodoScope;
  readonly pageNo: number;
}

export const todosPerPage = 20;

const doneTexts = { done: '已完成', cancel: '已撤销', reopen: '已恢复' } satisfies Record<TodoAction, string>;
const fallback = '操作失败，请重试';

/** What the user has to do, page by page, and what became of it. */
export function createTodoController() {
  let wanted: TodoPlace = { scope: 'pending', pageNo: 1 };
  const controller = createRecordController<TodoPlace & Page<TodoItem>>({
    async read(signal) {
      const { scope, pageNo } = wanted;
      const page = await todoApi.page(scope, pageNo, todosPerPage, signal);
      const lastPage = Math.max(1, Math.ceil(page.total / todosPerPage));
      if (pageNo <= lastPage) return { scope, pageNo, ...page };
      // What stood there is done.
      wanted = { scope, pageNo: lastPage };
      return { ...wanted, ...(await todoApi.page(scope, lastPage, todosPerPage, signal)) };
    },
    fallback,
  });
  return {
    ...controller,
    open(place: TodoPlace): Promise<unknown> {
      wanted = place;
      controller.clearOutcome();
      return controller.refresh();
    },
    act: (id: BusinessId, action: TodoAction) =>
      controller.perform({
        name: 'act',
        content: [id, action],
        send: () => todoApi.act(id, action),
        done: () => doneTexts[action],
        refused: fallback,
        unconfirmed: (reason) => `${reason}；是否已生效，请以刷新后的列表为准。`,
        keepsId: false,
        // An action that failed may have taken effect all the same.
        rereads: ['done', 'refused', 'unconfirmed'],
      }),
  };
}
