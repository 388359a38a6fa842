import { createRecordController, type Question } from '#web/shared/commands/recordController.ts';
import { accountRightsApi, type DataExport, type DataRightsRequest } from './accountRightsApi.ts';
import { deliverOrRenewExport, saveExport } from './dataExports.ts';

export type ExportType = 'access' | 'copy';

const asks = {
  access: { send: accountRightsApi.requestAccess, done: '数据已备妥，可在下方「我的申请」里查看，清单 15 分钟内有效。' },
  copy: { send: accountRightsApi.requestCopy, done: '副本已备妥，可在下方「我的申请」里下载，清单 15 分钟内有效。' },
} satisfies Record<ExportType, unknown>;

const closureWithdrawal = {
  question: '撤回后账号保持正常使用，如需注销需重新提交。确认撤回注销申请？',
  send: accountRightsApi.cancelAccountClosure,
  list: accountRightsApi.accountClosures,
  done: '注销申请已撤回，账号保持正常使用。',
};
const deletionWithdrawal = {
  question: '撤回后本次删除不再执行。确认撤回删除申请？',
  send: accountRightsApi.cancelDelete,
  list: accountRightsApi.requests,
  done: '删除申请已撤回。',
};

/** What runs for this request, as `busy` names it. */
export const withdrawing = ({ id }: DataRightsRequest) => `cancel-${id}`;
export const isWithdrawal = (command: string) => command.startsWith('cancel-');
export const opening = ({ id }: DataRightsRequest) => `row-${id}`;

export const isClosure = ({ requestType }: DataRightsRequest) => requestType.toLowerCase() === 'account_close';
export const isCopy = ({ requestType }: DataRightsRequest) => requestType.toLowerCase() === 'copy';

/** What a user has asked of their data: asks for more, takes back and opens. */
export function createDataRightsController() {
  const controller = createRecordController({ read: accountRightsApi.requests, fallback: '数据权利申请读取失败' });

  const perform = <Answer>(command: {
    readonly name: string;
    readonly asks?: () => Question;
    readonly send: () => Promise<Answer>;
    readonly find?: () => Promise<Answer | undefined>;
    readonly done: (answer: Answer) => string;
    readonly refused: string;
    readonly unconfirmed?: (reason: string) => string;
  }) =>
    controller.perform({
      ...command,
      content: command.name,
      keepsId: false,
      // What failed may have taken effect all the same, now or at the attempt before.
      rereads: ['done', 'refused', 'unconfirmed'],
    });

  return {
    ...controller,
    ask(type: ExportType) {
      const { send, done } = asks[type];
      const { data: before } = controller.getState();
      const isNew = ({ id, requestType }: DataRightsRequest) =>
        requestType.toLowerCase() === type && before?.every((known) => known.id !== id);
      return perform({
        name: type,
        send,
        find: async () => (await accountRightsApi.requests()).find(isNew),
        done: () => done,
        refused: '申请提交失败',
        unconfirmed: lookInList,
      });
    },
    withdraw(request: DataRightsRequest) {
      const { question, send, list, done } = isClosure(request) ? closureWithdrawal : deletionWithdrawal;
      const isWithdrawn = ({ id, currentStatus }: DataRightsRequest) => id === request.id && currentStatus.toLowerCase() === 'cancelled';
      return perform({
        name: withdrawing(request),
        asks: () => [question],
        send: () => send(request.id),
        find: async () => (await list()).find(isWithdrawn),
        done: () => done,
        refused: '撤回失败',
        unconfirmed: lookInList,
      });
    },
    /** `show` takes what the list holds. */
    open: (request: DataRightsRequest, show: (result: DataExport) => void) =>
      perform({
        name: opening(request),
        send: () => deliverOrRenewExport(request, isCopy(request)),
        done: (result) => {
          show(result);
          if (isCopy(request)) saveExport(result);
          return result.isRenewed ? renewedText : isCopy(request) ? '副本已下载。' : '数据已读取。';
        },
        refused: '读取失败',
      }),
  };
}

const lookInList = (reason: string) => `${reason}；是否已生效，请以刷新后的列表为准。`;
const renewedText = '原清单已过期或数据已变化，已按相同范围重新生成。';
