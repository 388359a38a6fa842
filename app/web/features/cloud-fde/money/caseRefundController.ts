import { fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import type { FdeCaseRecord } from '#web/features/cloud-fde/fdeRecord.ts';
import { caseNameOf, type FdeCase, type FdeCaseRefund } from '#web/features/cloud-fde/fdeRecords.ts';
import { explainFdeFailure, fdeWrite } from '#web/features/cloud-fde/fdeWrite.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { isAsSent } from '#web/shared/commands/isAsSent.ts';
import { createTwoSidedController } from '#web/shared/commands/twoSidedController.ts';
import { pointsAsYuan } from '#web/shared/format/money.ts';
import { pointsText } from '#web/shared/format/text.ts';
import { wholePoints } from './wholePoints.ts';

export type CaseRefundController = ReturnType<typeof createCaseRefundController>;

const blankDraft = { points: '', reason: '' };

export const refundablePointsOf = ({ chargePoints, refundedPoints }: FdeCase): number => Math.max(0, chargePoints - refundedPoints);

export const mayAskForRefund = (seen: FdeCase): boolean =>
  seen.isOwner && !seen.isRefundPending && seen.state !== 'cancelled' && refundablePointsOf(seen) > 0;

/** The client asks the platform for points back that were charged for a case. */
export const createCaseRefundController = (record: FdeCaseRecord) =>
  createTwoSidedController<FdeCase, typeof blankDraft, 'refund'>({
    record: record.part((seen) => seen, ''),
    keptAs: `fde-case-refund:${record.id}`,
    draft: blankDraft,
    offers: mayAskForRefund,
    actions: {
      refund(seen, { points: typed, reason }) {
        const refundable = refundablePointsOf(seen);
        const points = wholePoints(typed, refundable);
        if (!points) throw new Error(`申请退回积分须为 1 到 ${refundable} 的整数`);
        if (!reason.trim()) throw new Error('请填写退款依据');
        const isNew = ({ id }: FdeCaseRefund) => seen.refunds.every((earlier) => earlier.id !== id);
        return fdeWrite({
          path: `/cases/${pathPart(record.id)}/refunds`,
          body: { points, reason, remainderSettlementAccepted: true },
          expectedVersion: seen.version,
          // Once one was decided on, the same again is another one.
          occasion: seen.refunds.map(({ id }) => id),
          question: `申请退回 ${pointsText(points)} 积分（${pointsAsYuan(points)}），剩余服务费用 ${pointsText(refundable - points)} 积分。确认退款依据与余款结算含义，并提交平台审核？`,
          clears: blankDraft,
          says: '退款申请已提交，等待平台审核',
          readBack: () => fdeApi.getCase(record.id),
          confirmsAnswered: ({ refunds }) => refunds.some(isNew),
          confirms: ({ refunds }) =>
            refunds.some(
              (asked) => isNew(asked) && isAsSent({ points, reason }, { points: asked.requestedPoints, reason: asked.requestReason }),
            ),
        });
      },
    },
    explain: explainFdeFailure,
    nameOf: caseNameOf,
    endsWhenRefused: true,
  });
