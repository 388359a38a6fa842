import type { FdeCase } from '#web/features/cloud-fde/fdeRecords.ts';
import type { RecordStep } from '#web/shared/ui/RecordPage.tsx';

/** What happens next, in the words for each side. */
const steps: Readonly<Record<string, Readonly<Record<'provider' | 'owner', string>>>> = {
  matching: { provider: '等待合格云 FDE 承接', owner: '等待合格云 FDE 承接' },
  clarifying: { provider: '请提出服务方案', owner: '等待云 FDE 提出方案' },
  quoted: { provider: '等待委托人确认方案和预算', owner: '请核对方案并确认预算' },
  active: { provider: '请执行并提交交付', owner: '云 FDE 正在办理' },
  trial: { provider: '等待委托人试用并反馈', owner: '请试用并反馈实际使用情况' },
  followup: { provider: '请回访使用效果', owner: '等待云 FDE 回访' },
  acceptance: { provider: '等待委托人验收', owner: '请确认事情是否办成' },
  revision: { provider: '请按意见修正并重新交付', owner: '云 FDE 正在修正' },
};

export function caseStepOf({ state, isProvider, isRefundPending }: FdeCase): RecordStep | undefined {
  if (isRefundPending) return { title: '退款正在审核', text: '暂停验收、改价和交接。' };
  const title = steps[state]?.[isProvider ? 'provider' : 'owner'];
  return title ? { title } : undefined;
}
