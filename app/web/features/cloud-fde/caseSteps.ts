import type { RecordStep } from '#web/shared/ui/RecordPage.tsx';
import type { FdeCase } from './fdeRecords.ts';

type Side = 'provider' | 'owner';

interface CaseStep extends Readonly<Record<Side, string>> {
  /** Whose turn it is. */
  readonly by?: Side;
}

const sideOf = ({ isProvider }: Pick<FdeCase, 'isProvider'>): Side => (isProvider ? 'provider' : 'owner');

/** What happens next, in the words for each side. */
const steps: Readonly<Record<string, CaseStep>> = {
  matching: { provider: '等待合格云 FDE 承接', owner: '等待合格云 FDE 承接' },
  clarifying: { by: 'provider', provider: '请提出服务方案', owner: '等待云 FDE 提出方案' },
  quoted: { by: 'owner', provider: '等待委托人确认方案和预算', owner: '请核对方案并确认预算' },
  active: { by: 'provider', provider: '请执行并提交交付', owner: '云 FDE 正在办理' },
  trial: { by: 'owner', provider: '等待委托人试用并反馈', owner: '请试用并反馈实际使用情况' },
  followup: { by: 'provider', provider: '请回访使用效果', owner: '等待云 FDE 回访' },
  acceptance: { by: 'owner', provider: '等待委托人验收', owner: '请确认事情是否办成' },
  revision: { by: 'provider', provider: '请按意见修正并重新交付', owner: '云 FDE 正在修正' },
};

export function caseStepOf(seen: FdeCase): RecordStep | undefined {
  if (seen.isRefundPending) return { title: '退款正在审核', text: '暂停验收、改价和交接。' };
  const title = steps[seen.state]?.[sideOf(seen)];
  return title ? { title } : undefined;
}

export const isTurnOf = (viewer: Pick<FdeCase, 'isProvider'>, state: string): boolean => steps[state]?.by === sideOf(viewer);
