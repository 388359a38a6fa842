import { isSet } from '#web/shared/api/answerReaders.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';
import { clampText } from '#web/shared/format/text.ts';
import type { Fact } from '#web/shared/ui/Facts.tsx';
import { isRepair } from './workflowFields.ts';
import { type CaseLifecycle, shownText, type WorkflowCase } from './workflowRecords.ts';

export const casePhaseLabels: Readonly<Record<string, string>> = {
  collecting: '整理需求',
  awaiting_clarification: '等待补充',
  plan_proposed: '等待核对方案',
  awaiting_approval: '等待确认',
  handoff_pending: '等待人工处理',
  submitting: '正在提交',
  receipt_unknown: '回执待核对',
  submitted: '已收到业务回执',
  rejected: '已拒绝',
  cancelled: '已取消',
  archived: '已归档',
};

export const lifecyclePhaseLabels: Readonly<Record<string, string>> = {
  review: '待审核',
  funding: '待托管',
  visibility_check: '核验受众可见性',
  matching: '待承接',
  execution: '执行中',
  acceptance: '待验收',
  revision: '待补交',
  closed: '已完成',
  cancelled: '已取消',
  unknown: '待核对',
  requires_review: '等待人工复核',
};

const endedPhases: readonly string[] = ['submitted', 'cancelled', 'rejected', 'archived'];

/** Whether another case may be begun. */
export const hasEnded = ({ phase }: WorkflowCase) => endedPhases.includes(phase);

export const isSimulated = ({ phase, hostMode }: WorkflowCase) => phase === 'submitted' && hostMode === 'simulation';

/** How far a case is, in a few words. */
export const phaseText = (shown: WorkflowCase): string => simulationStatusText(shown) || (casePhaseLabels[shown.phase] ?? shown.phase);

/** A simulated work order says itself whether it was registered, and whether somebody is on the way. */
export function simulationStatusText(shown: WorkflowCase): string {
  if (!isRepair(shown.packId) || !isSimulated(shown)) return '';
  const { lifecycle, receipt } = shown;
  if (lifecycle?.phase === 'dispatched') return lifecycle.assigneeRef && lifecycle.evidenceRef ? '已派工' : '派工回执待核对';
  return receipt?.workflowState === 'registered' ? '已登记' : '登记回执待核对';
}

const hostNames: Readonly<Record<string, string>> = { simulation: '模拟任务', telvaro: 'Telvaro任务' };

export const statusLine = (shown: WorkflowCase): string =>
  [hostNames[shown.hostMode], phaseText(shown), `版本 ${shown.revision}`, shown.nextOwner && `下一负责人 ${shown.nextOwner}`]
    .filter(Boolean)
    .join(' · ');

/** How the work gets on, a line for each thing that the host says. */
export function lifecycleLines(lifecycle: CaseLifecycle | undefined, packId: string): readonly Fact[] {
  if (!lifecycle) return [];
  const { phase } = lifecycle;
  const lines = isRepair(packId)
    ? { 维修员: lifecycle.assigneeRef, 派工回执编号: phase === 'dispatched' ? lifecycle.evidenceRef : '' }
    : {
        履约进度: lifecyclePhaseLabels[phase] ?? phase,
        下一负责人: lifecycle.nextOwner,
        下次跟进: lifecycle.nextDueAt,
        业务状态: lifecycle.hostStatus,
        观察依据: lifecycle.evidenceRef,
        承接者: lifecycle.assigneeRef,
        交付版本: lifecycle.artifactRef,
        验收凭证: lifecycle.acceptanceRef,
        建议依据: lifecycle.adviceReason,
        建议对象: lifecycle.adviceRefs,
        待补交项: lifecycle.missing,
        交接原因: lifecycle.handoffReason,
        交接负责人: lifecycle.handoffOwner,
        交接截止: lifecycle.handoffDueAt,
        处理结果: lifecycle.resolution,
      };
  return Object.entries(lines).flatMap(([label, value]) => (value ? [{ label, value }] : []));
}

/** The task that has become of the case on this platform; empty when it was only played through. */
export const hostTaskId = ({ phase, hostMode, receipt }: WorkflowCase): string =>
  phase === 'submitted' && hostMode === 'telvaro' && receipt && !isSet(receipt, 'simulated') ? idOrEmpty(receipt.taskId) : '';

/** What one may begin. */
export const packNames: Readonly<Record<string, string>> = { 'telvaro-task': 'Telvaro任务', 'facility-repair': '设施报修（模拟）' };

const subjectOf = ({ fields }: WorkflowCase) => [fields.title, fields.goal, fields.problem].map(shownText).find(Boolean);

export const caseHeading = (shown: WorkflowCase): string => clampText(subjectOf(shown), '未命名任务', 60);

/** How the staff knows a case that waits for somebody. */
export function queueTitle(shown: WorkflowCase): string {
  const { packId, phase, question } = shown;
  if (!isRepair(packId) || phase !== 'submitted') return question || caseHeading(shown);
  return `${caseHeading(shown)} · ${simulationStatusText(shown) || '报修工单'}`;
}
