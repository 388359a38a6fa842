import { fdeApi } from '#web/features/cloud-fde/fdeApi.ts';
import { createFdeHomeRecord } from '#web/features/cloud-fde/fdeRecord.ts';
import { caseIdIn, type FdeHandoff, type FdeHome, type FdeOpenNeed, type FdePointsPreview } from '#web/features/cloud-fde/fdeRecords.ts';
import { explainFdeFailure, fdeWrite } from '#web/features/cloud-fde/fdeWrite.ts';
import { keptDesks } from '#web/features/cloud-fde/keptDesks.ts';
import { createPointsRefund } from '#web/features/cloud-fde/money/pointsRefund.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createLatestRequestRunner } from '#web/shared/async/latestRequest.ts';
import { failureText } from '#web/shared/commands/failure.ts';
import { type Action, createWorkbench } from '#web/shared/commands/workbench.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

export type WorkspaceDesk = ReturnType<typeof createWorkspaceDesk>;
type WorkspaceAction = 'confirmHandoff' | 'claim' | 'certify' | 'takeExam' | 'exchange';

/** Points for money, as the service would change them now. */
export interface PointsExchange extends FdePointsPreview {
  readonly isRedeeming: boolean;
  /** What the books showed when it was asked for. */
  readonly before: string;
}

interface WorkspaceDraft {
  readonly certificateName: string;
  readonly holderName: string;
  readonly certificateNumber: string;
  readonly verificationUrl: string;
  readonly expires: string;
  readonly problem: string;
  readonly prompt: string;
  readonly explanation: string;
  readonly followup: string;
  readonly points: string;
  /** What the user has pressed the button of. */
  readonly handoff?: FdeHandoff | undefined;
  readonly need?: FdeOpenNeed | undefined;
  readonly exchange?: PointsExchange | undefined;
}

const blankDraft: WorkspaceDraft = {
  ...{ certificateName: '', holderName: '', certificateNumber: '', verificationUrl: '', expires: '' },
  ...{ problem: '', prompt: '', explanation: '', followup: '', points: '' },
};

/** What a purchase or a redemption adds to. */
const booksOf = ({ points }: FdeHome, isRedeeming: boolean): string =>
  (isRedeeming ? points.ledger.filter(({ kind }) => kind === 'redeem') : points.purchases).map(({ id }) => id).join();

/** What can be confirmed. Once the books show more than before, it has been done: the same again would be paid for again. */
export const openExchangeOf = (home: FdeHome, { exchange }: WorkspaceDraft): PointsExchange | undefined =>
  exchange?.before === (exchange && booksOf(home, exchange.isRedeeming)) ? exchange : undefined;

export const mayTakeExam = ({ certification }: FdeHome): boolean =>
  certification.externalStatus === 'approved' && certification.platformStatus !== 'submitted';

/** What the user does with the cloud FDE apart from a single case: as a provider, and with their points. */
function createWorkspaceDesk() {
  const record = createFdeHomeRecord();
  const previews = createLatestRequestRunner();
  const actor = currentUserId();
  let claimedId: BusinessId | '' = '';

  const actions: Record<WorkspaceAction, Action<FdeHome, WorkspaceDraft>> = {
    confirmHandoff(_home, { handoff }) {
      if (!handoff) throw new Error('交接已变化，请刷新核对');
      return fdeWrite({
        ...{ path: `/handoffs/${pathPart(handoff.id)}/confirm`, body: { termsAccepted: true }, expectedVersion: handoff.version },
        question: '确认持续服务责任与收益归属？原有预算不变，最终结算收益由接任者获得；未获三方同意前不替换负责人。',
      });
    },
    claim(_home, { need }) {
      if (!need) throw new Error('需求已变化，请刷新核对');
      return fdeWrite({
        ...{ path: `/cases/${pathPart(need.id)}/claim`, body: {}, expectedVersion: need.version },
        question: '承接后需要持续跟进，并负责讲解、试用和回访，确认承接？',
        readBack: () => fdeApi.getCase(need.id).then(({ isProvider }) => isProvider),
        onDone(answer) {
          claimedId = caseIdIn(answer, 'id') || need.id;
        },
      });
    },
    certify({ certification, rules }, { certificateName, certificateNumber, holderName, verificationUrl, expires }) {
      const name = certificateName || rules.acceptedCertificates[0];
      const body = { certificateName: name, certificateNumber, holderName, verificationUrl, expires };
      return fdeWrite({ path: '/certification', body, expectedVersion: certification.version });
    },
    takeExam: ({ certification }, { problem, prompt, explanation, followup }) =>
      fdeWrite({ path: '/exam', body: { problem, prompt, explanation, followup }, expectedVersion: certification.version }),
    exchange(home, draft) {
      const exchange = openExchangeOf(home, draft);
      if (!exchange) throw new Error('账目已更新，请重新预览金额');
      const { isRedeeming, points, policyVersion, before } = exchange;
      return fdeWrite({
        ...{
          path: isRedeeming ? '/points/redeem' : '/points/purchase',
          body: { points, policyVersion },
          occasion: before,
          isPayment: true,
        },
        question: `确认按所示金额处理 ${points} 积分？`,
        clears: { exchange: undefined },
        readBack: () => fdeApi.getHome().then((now) => booksOf(now, isRedeeming) !== before),
      });
    },
  };

  const bench = createWorkbench<FdeHome, WorkspaceDraft, WorkspaceAction>({
    record: record.part((home) => home, ''),
    keptAs: 'fde-workspace',
    draft: blankDraft,
    offers: (home, name) => name !== 'takeExam' || mayTakeExam(home),
    actions,
    explain: explainFdeFailure,
    endsWhenRefused: true,
  });

  return {
    ...bench,
    record,
    refund: createPointsRefund(record),
    confirmHandoff(handoff: FdeHandoff) {
      bench.edit({ handoff });
      return bench.perform('confirmHandoff');
    },
    /** Gives the case that the user has taken on. */
    async claim(need: FdeOpenNeed): Promise<BusinessId | ''> {
      bench.edit({ need });
      return (await bench.perform('claim')) ? claimedId : '';
    },
    /** Another amount has another price. */
    editPoints(points: string) {
      previews.invalidate();
      bench.edit({ points, exchange: undefined });
    },
    preview(isRedeeming: boolean, onFailure: (text: string) => void) {
      onFailure('');
      bench.edit({ exchange: undefined });
      return previews.run(
        // What was bought or redeemed is told by what was not in the books before, so they must not be old.
        (signal) => Promise.all([fdeApi.previewPoints(bench.getState().draft.points, isRedeeming, signal), record.refresh()]),
        () => currentUserId() === actor,
        ([preview]) => {
          const home = record.getState().data;
          if (home) bench.edit({ exchange: { ...preview, isRedeeming, before: booksOf(home, isRedeeming) } });
        },
        (failure) => onFailure(failureText(failure, '读取失败，请重试')),
      );
    },
  };
}

export const workspaceDeskOf = keptDesks(createWorkspaceDesk);
