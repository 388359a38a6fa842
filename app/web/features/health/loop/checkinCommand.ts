import { healthApi } from '#web/features/health/healthApi.ts';
import { type HealthPlan, type HealthReport, toPlan } from '#web/features/health/healthRecords.ts';
import { followedNote } from '#web/features/health/healthSupport.ts';
import { pickText, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, idOrEmpty } from '#web/shared/api/businessId.ts';
import { type CommandState, createDurableCommand, type KeptCommand, tellBy } from '#web/shared/commands/durableCommand.ts';
import { fieldsLike } from '#web/shared/commands/useKeptFields.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { blankCheckin, type CheckinForm, checkinBody } from './checkinForm.ts';

/** A check-in as it was sent. Its receipt names the report that it has brought. */
export interface CheckinCommand extends KeptCommand<BusinessId> {
  readonly plan: HealthPlan;
  readonly form: CheckinForm;
  /** The records that were there before. */
  readonly earlier: readonly string[];
}

interface CheckinState extends CommandState<CheckinCommand> {
  /** What the last check-in has brought. */
  readonly report?: HealthReport | undefined;
}

/** Records a check-in, once. `refresh` reads the latest ones again, among which the user looks for one whose outcome is open. */
export const createCheckinCommand = (refresh: () => Promise<unknown>) =>
  createDurableCommand<CheckinState, CheckinCommand, HealthReport>({
    initial: { busy: false, error: '', notice: '' },
    stored: storedCheckin,
    async send({ plan, form, requestId }) {
      const reportId = await healthApi.submitCheckin(checkinBody(plan, form), requestId);
      if (!reportId) throw new Error('打卡已提交，但服务端未返回单次报告编号');
      return reportId;
    },
    // Nothing but its report tells a check-in from another one.
    async readBack({ receipt }) {
      const report = receipt ? await healthApi.reportDetail(receipt) : undefined;
      return report?.exists ? report : undefined;
    },
    wishOf: ({ plan, form }) => [plan.id, form],
    tell: tellBy({
      done: (_sent, report) => ({ report, notice: '本次打卡已提交' }),
      refused: '健康打卡提交失败',
      unconfirmed: ({ failure }) => failureText(failure, ''),
      unsaved: '本机无法保存打卡记录，尚未提交，请检查浏览器存储设置',
    }),
    refresh: async (outcome) => outcome?.kind !== 'done' && refresh(),
  });

const storedCheckin = (actor: string) =>
  followedNote(`telvaro-health-checkin:${actor}`, (value): CheckinCommand | undefined => {
    const row = recordOrEmpty(value);
    const [requestId, plan, form] = [pickText(row, 'requestId'), toPlan(row.plan), fieldsLike(blankCheckin)(row.form)];
    if (!requestId || !plan.id || !form) return undefined;
    const earlier = readList(row.earlier).map(idOrEmpty);
    return { requestId, plan, form: { ...blankCheckin, ...form }, earlier, receipt: idOrEmpty(row.receipt) || undefined };
  });
