import { claimStrategyLabels, claimSummaryLabel } from '#web/features/task-lifecycle/taskStates.ts';
import type { TaskView } from '#web/features/task-lifecycle/taskView.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ClaimReleaseBlock } from './ClaimReleaseBlock.tsx';
import type { PlainClaimsState } from './plainClaims.ts';

interface ClaimPanelProps {
  readonly view: TaskView;
  readonly plainClaims: PlainClaimsState;
  readonly onRelease: () => void;
}

/** How the task is taken, what has been taken, and the way to give one's own part back. */
export function ClaimPanel({
  view: { detail, strategy, isPublisher, claimableCount },
  plainClaims: { busy, releaseError },
  onRelease,
}: ClaimPanelProps) {
  const translate = useTranslate();
  const isDelivered = strategy === 'whole_delivery' && detail.wholeDelivery.providerUserId;
  const facts = [
    { label: '发布时策略', value: translate(claimStrategyLabels[strategy]) },
    { label: '实际领取摘要', value: translate(isDelivered ? '已整单领取' : claimSummaryLabel(detail.claimSummaryMode)) },
    // Nobody takes what they have published themselves.
    ...(isPublisher ? [] : [{ label: '市场可领取', value: translate(detail.poolClaimable || claimableCount > 0 ? '是' : '否') }]),
  ];
  return (
    <>
      <Panel title="领取方式" heading="h3">
        <Facts items={facts} look="is-rows" />
        <p className="tv-hint">{translate('领取后核对正式记录；任务状态和负责人以当前记录为准。')}</p>
      </Panel>
      <ClaimReleaseBlock release={detail.claimRelease} busy={busy === 'release'} error={releaseError} onRelease={onRelease} />
    </>
  );
}
