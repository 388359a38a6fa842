import { exactNumber } from '#web/shared/api/businessId.ts';
import { isAsSent } from '#web/shared/commands/isAsSent.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { accountRightsApi, type ModerationAction } from './accountRightsApi.ts';

export const shortestReason = 5;
export const longestReason = 2_000;

/** What the platform has done to the user, and what the user says against it. */
export function createAppealController() {
  const controller = createRecordController({
    async read(signal) {
      const [actions, appeals] = await Promise.all([accountRightsApi.appealActions(signal), accountRightsApi.myAppeals(signal)]);
      return { actions, appeals };
    },
    fallback: '申诉信息加载失败',
  });
  return {
    ...controller,
    /** `onTaken`: the reason need not be written again. */
    async submit({ actionId }: ModerationAction, written: string, onTaken: () => void): Promise<void> {
      const appealReason = written.trim();
      if (appealReason.length < shortestReason) return;
      const appeal = { actionId, appealReason };
      await controller.perform({
        name: 'appeal',
        content: appeal,
        send: (requestKey) => accountRightsApi.submitAppeal({ ...appeal, actionId: exactNumber(actionId), requestKey }),
        find: async () => (await accountRightsApi.myAppeals()).some((known) => isAsSent(appeal, known)) || undefined,
        done: () => {
          onTaken();
          return '申诉已提交，平台会在 72 小时内复核并通知你结果。';
        },
        refused: '申诉提交失败',
        keepsId: 'always',
      });
    },
  };
}

const appealStates = new Map([
  ['submitted', { label: '已提交，等待平台受理', look: 'is-info' }],
  ['reviewing', { label: '平台复核中', look: 'is-info' }],
  ['upheld', { label: '复核结论：维持原处置', look: '' }],
  ['overturned', { label: '复核结论：已撤销处置', look: 'is-success' }],
]);

export const appealStateOf = (status: string) => appealStates.get(status) ?? { label: '处理中', look: 'is-info' };
export const isDecided = (status: string): boolean => status === 'upheld' || status === 'overturned';

/** How an action stands with appeals. */
export function standingOf({ appealOpen, appealable, latestAppealStatus }: ModerationAction) {
  if (appealOpen) return { label: '申诉处理中', look: 'is-info' };
  if (appealable) return { label: '可申诉', look: 'is-warning' };
  if (latestAppealStatus) return appealStates.get(latestAppealStatus) ?? { label: '已申诉', look: '' };
  return { label: '已过申诉期', look: '' };
}

const actionLabels = new Map([
  ['warn', '警告'],
  ['limit', '限制部分功能'],
  ['mute', '禁言'],
  ['remove', '删除消息'],
  ['close', '关闭账号'],
  ['freeze', '冻结账号'],
]);

export const actionLabel = (type: string): string => actionLabels.get(type) ?? '平台处置';
