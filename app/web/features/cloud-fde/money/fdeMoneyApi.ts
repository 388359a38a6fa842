import { fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import { pickNumber, pickText, type Row, readEach, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import { type BusinessId, idOrEmpty } from '#web/shared/api/businessId.ts';

export type FdeSettlementPreview = ReturnType<typeof toSettlementPreview>;
export type FdeSettlements = ReturnType<typeof toSettlements>;
export type FdePurchaseRefundPreview = ReturnType<typeof toPurchaseRefundPreview>;

/** How a case is paid, what its providers have earned, and what goes back. All amounts are points, undefined where the service gives none. */
export const fdeMoneyApi = {
  getSettlement: (caseId: BusinessId, signal?: AbortSignal) =>
    fdeApi.read(`/cases/${pathPart(caseId)}/settlement`, { signal }).then(toSettlementPreview),
  getSettlements: (signal?: AbortSignal) => fdeApi.read('/settlements', { signal }).then(toSettlements),
  previewRefund: (purchaseId: BusinessId, points: string, signal?: AbortSignal) =>
    fdeApi.read(`/points/purchases/${pathPart(purchaseId)}/refund-preview`, { params: { points }, signal }).then(toPurchaseRefundPreview),
};

function toSettlementPreview(answer: unknown) {
  const row = recordOrEmpty(answer);
  const quoted = recordOrEmpty(row.quotePreview);
  const expected = {
    charge: pickNumber(quoted, 'chargePoints'),
    provider: pickNumber(quoted, 'providerPoints'),
    platform: pickNumber(quoted, 'platformPoints'),
  };
  const settled = {
    charge: pickNumber(row, 'netChargePoints'),
    provider: pickNumber(row, 'providerNetPoints'),
    platform: pickNumber(row, 'platformNetPoints'),
  };
  /** The client has not confirmed the plan yet, so nothing has been charged. */
  const isExpected = pickText(row, 'state') === 'quoted' && expected.charge !== undefined;
  return {
    isExpected,
    split: isExpected ? expected : settled,
    /** Empty before the acceptance, and while a refund is under review. */
    releaseAt: pickText(row, 'releaseAt'),
    refundedPoints: pickNumber(row, 'refundedPoints') ?? 0,
  };
}

function toSettlements(answer: unknown) {
  const summary = recordOrEmpty(recordOrEmpty(answer).summary);
  const held = pickNumber(summary, 'heldPoints');
  return {
    pendingRelease: pickNumber(summary, 'pendingReleasePoints'),
    available: pickNumber(summary, 'availablePoints'),
    held,
    refundDebt: pickNumber(summary, 'refundDebtPoints'),
    walletHeld: pickNumber(summary, 'walletHeldPoints') ?? 0,
    walletUncovered: pickNumber(summary, 'walletUncoveredPoints') ?? 0,
    rows: readEach(toSettledCase)(answer).map((row) => ({
      ...row,
      /** A refund is under review: until then nobody can say when the provider gets it. */
      isHeld: !row.releaseAt && (held ?? 0) > 0 && (row.providerPending ?? 0) > 0,
    })),
  };
}

const toSettledCase = (row: Row) => ({
  caseId: idOrEmpty(row.case_id),
  title: pickText(row, 'title') || '服务项目',
  providerNet: pickNumber(row, 'provider_net_points'),
  providerPending: pickNumber(row, 'provider_pending_points'),
  providerAvailable: pickNumber(row, 'provider_available_points'),
  platformNet:
    pickNumber(row, 'platform_net_points') ??
    (pickNumber(row, 'platform_pending_points') ?? 0) + (pickNumber(row, 'platform_available_points') ?? 0),
  releaseAt: pickText(row, 'release_at'),
});

function toPurchaseRefundPreview(answer: unknown) {
  const row = recordOrEmpty(answer);
  return {
    purchaseId: idOrEmpty(row.purchaseId),
    points: pickNumber(row, 'points') ?? 0,
    /** In yuan, as the service writes it. */
    amount: pickText(row, 'amount'),
    expectedVersion: pickNumber(row, 'expectedVersion') ?? 0,
  };
}
