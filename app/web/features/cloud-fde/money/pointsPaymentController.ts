import { fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import { asRecord, pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { migrateOldCommand } from '#web/shared/commands/migrateOldCommand.ts';
import { createNewRecord } from '#web/shared/commands/newRecord.ts';
import { parseCents } from '#web/shared/format/money.ts';
import { pointsText } from '#web/shared/format/text.ts';

const storedAs = 'points-payment';

export type PointsPaymentController = ReturnType<typeof createPointsPaymentController>;

const labels = new Map<unknown, string>([
  ['purchase', '购买'],
  ['redeem', '兑换'],
  ['repay', '归还'],
]);

export const paymentText = ({ kind, points }: Row): string => `${labels.get(kind)} ${pointsText(points)} 积分`;

/** Pays for points, or out of them, once. `refresh` reads the books again, for the page. */
export function createPointsPaymentController(refresh: () => Promise<unknown>) {
  migrateOldCommand(
    storedAs,
    (actor) => `telvaro-points-payment-v1:${actor}`,
    ({ kind, body, receipt, ...sent }) => ({ ...sent, wanted: { kind, ...asRecord(body) }, receipt: receipt && { says: receipt } }),
  );
  return createNewRecord({
    storedAs,
    async send(wanted, requestId) {
      const { kind, ...body } = wanted;
      const answer = asRecord(await fdeApi.write(`/points/${kind}`, { ...body, requestId }));
      return answer ? { says: `${paymentText(wanted)}：${pickText(answer, 'message') || '已提交，状态已更新'}` } : '';
    },
    async readNewest({ kind }) {
      const { purchases, ledger } = (await fdeApi.getHome()).points;
      if (kind === 'purchase') return purchases.map(({ id, purchasedPoints }) => ({ id, kind, points: purchasedPoints }));
      return ledger.map(({ id, kind, points, cashAmount }) => ({
        id,
        kind: kind === 'refund_debt_repaid' ? 'repay' : kind,
        // What is paid back moves no points, but money, of which a cent is worth a point.
        points: Math.abs(points) || parseCents(cashAmount.replace('-', '')),
      }));
    },
    fieldsOf: ({ kind, points }, wanted) => ({ kind, points: points ?? wanted.points, policyVersion: wanted.policyVersion }),
    refused: (reason) => reason || '提交失败，请重试',
    done: '积分明细里已有这笔记录，无需再次提交',
    refresh,
  });
}
