import { healthApi } from '#web/features/health/healthApi.ts';
import type { RiskAlertView } from '#web/features/health/healthRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { type AlertRole, hasEnded, isDenial, mayConfirm, resolveAlertRole } from './alertRules.ts';

export interface ReadAlert {
  readonly view: RiskAlertView;
  /** Undefined while it could not be found out. Whom to call must not wait for it. */
  readonly role: AlertRole | undefined;
  /** In milliseconds. */
  readonly readAt: number;
}

/** A denial is an answer too, and takes the alert off the screen. After any other failure the user still needs what was read before. */
type SeenAlert = ReadAlert | { readonly denial: string };

const questions: Readonly<Record<AlertRole, (wearer: string) => string>> = {
  wearer: () => '确认你已安全？确认后这条紧急告警会结束。如果仍需要帮助，请不要确认，并尽快联系紧急联系人或拨打 120。',
  contact: (wearer) =>
    `请先通过电话或当面联系${wearer || '对方'}，确认其人身安全。确认后这条告警会结束，平台不再继续提醒其他紧急联系人。确认对方已安全吗？`,
};
const endings: Readonly<Record<AlertRole, { readonly byUser: string; readonly byOthers: string }>> = {
  wearer: { byUser: '已确认安全，告警已结束', byOthers: '告警已结束，可能已由紧急联系人确认安全。' },
  contact: { byUser: '已确认对方安全，告警已结束。', byOthers: '告警已结束，可能已由对方或其他紧急联系人确认安全。' },
};

/** How long a new alert may be missing in the list of its wearer's own alerts. */
const longestDelayMs = 60_000;

/** One alert, and the word that ends it. */
export function createAlertController(alertId: BusinessId | '') {
  let role: AlertRole | undefined;
  const openedAt = Date.now();
  const controller = createRecordController({ read, fallback: '告警读取失败' });

  async function read(): Promise<SeenAlert> {
    if (!alertId) return { denial: '告警编号无效' };
    try {
      const view = await healthApi.contactAlertView(alertId);
      if (view.eventId !== alertId) throw new Error('告警回读不一致，请刷新重试');
      // Only the list of the user's own alerts tells that they are the wearer, who needs the numbers to call. It is not read every time: it
      // may fill many pages, and the alert is read every few seconds.
      const mayBeOwn = role === 'contact' && Date.now() - openedAt < longestDelayMs;
      if (!role || mayBeOwn) role = await resolveAlertRole(alertId, healthApi.myRiskEvents).catch(() => role);
      return { view, role, readAt: Date.now() };
    } catch (failure) {
      if (isDenial(failure)) return { denial: failureText(failure, '') };
      throw failure;
    }
  }

  async function readBack(): Promise<RiskAlertView | undefined> {
    const seen = await controller.refresh();
    return seen && 'view' in seen ? seen.view : undefined;
  }

  return {
    ...controller,
    async confirmSafe(): Promise<void> {
      const { data } = controller.getState();
      if (!alertId || !data || 'denial' in data || !data.role || !mayConfirm(data.view, data.role)) return;
      const ending = endings[data.role];
      const question = questions[data.role](data.view.wearerNickname);
      await controller.perform({
        name: 'confirm',
        content: alertId,
        asks: () => [question],
        async send(requestId) {
          try {
            await healthApi.confirmAlertSafe(alertId, requestId);
          } catch (failure) {
            // Several people may confirm, and an answer may be lost: what counts is that the alert has ended.
            const view = await readBack();
            if (view && hasEnded(view)) return ending.byOthers;
            throw failure;
          }
          const view = await readBack();
          if (!view) throw new Error('已提交确认，但告警状态未能回读，请刷新核对');
          if (!hasEnded(view)) throw new Error('确认结果尚未生效，请刷新后再试');
          return ending.byUser;
        },
        done: (text) => text,
        refused: '确认安全失败，请稍后重试',
        keepsId: 'always',
        rereads: [],
      });
    },
  };
}
