import type { TaskDetailNode } from '#web/features/task-lifecycle/taskRecords.ts';
import type { TaskView } from '#web/features/task-lifecycle/taskView.ts';
import { moneyText } from '#web/shared/format/text.ts';
import type { Fact } from '#web/shared/ui/Facts.tsx';
import type { ClaimTarget } from './claimRecord.ts';

/** What somebody gets for the work that they take, and how long they have. */
export function claimOffer(target: ClaimTarget, view: TaskView | undefined): readonly Fact[] {
  const isPaid = view?.isPrivate !== true;
  if (target.kind === 'node') {
    const { allocatedAmount, timeRequirement } = target.node;
    return [
      ...(isPaid ? [{ label: '节点报酬', value: moneyText(allocatedAmount) }] : []),
      { label: '交付时限', value: timeRequirement || '未约定' },
    ];
  }
  if (!view) return [];
  const termsOf = ({ allocatedAmount, timeRequirement }: TaskDetailNode) =>
    [isPaid && moneyText(allocatedAmount), timeRequirement || '时限未约定'].filter(Boolean).join(' · ');
  return [
    { label: '领取范围', value: target.requiresAgent ? '整单 · 全部节点（含 AI 节点）' : '整单 · 全部人工节点' },
    ...(isPaid ? [{ label: '整单报酬', value: rewardOf(view) }] : []),
    ...view.nodes.map((node) => ({ label: node.title, value: termsOf(node) })),
  ];
}

/** The same for a task without nodes. */
export function wholeDeliveryOffer(view: TaskView): readonly Fact[] {
  const days = view.terms?.whole?.deliveryDays;
  return [
    ...(view.isPrivate ? [] : [{ label: '整单报酬', value: rewardOf(view) }]),
    { label: '交付时限', value: days === undefined ? '未约定' : `领取后 ${days} 天内交付` },
  ];
}

const rewardOf = ({ detail }: TaskView) => moneyText(detail.wholeDelivery.amount || detail.rewardAmount || detail.budgetAmount);
