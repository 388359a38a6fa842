import { asRecord, type Row } from '#web/shared/api/answerReaders.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { moneyText } from '#web/shared/format/text.ts';
import type { Fact } from '#web/shared/ui/Facts.tsx';
import { lifecycleActionLabels, simulationActionLabels } from './workflowActions.ts';
import { fieldChoices, fieldLabel } from './workflowFields.ts';
import type { TraceEvent } from './workflowRecords.ts';
import { casePhaseLabels, lifecyclePhaseLabels } from './workflowStatus.ts';

/** What the service keeps of a case, in words: nobody reads a row as it was sent. */
export interface CaseFacts {
  readonly facts: readonly Fact[];
  /** Digests and the like, by which a step can be proved. */
  readonly proof: readonly Fact[];
  /** The plan, which is a text of its own. */
  readonly plan: string;
}

export function caseFactsOf({ plan_markdown: plan = '', ...row }: Row): CaseFacts {
  const known = Object.entries(row).flatMap(([key, value]) => {
    const text = textOfValue(key, value);
    return text ? [{ key, label: labels[key] ?? fieldLabel(key), value: text, isWide: text.length > 40 || text.includes('\n') }] : [];
  });
  const isProof = ({ key }: (typeof known)[number]) => /digest$|(_id|Id)$/.test(key);
  return { facts: known.filter((fact) => !isProof(fact)), proof: known.filter(isProof), plan: String(plan ?? '') };
}

export const traceTitle = ({ seq, actor, action, lifecycle }: TraceEvent): string =>
  [
    seq,
    actor,
    action && (actionLabels[action] ?? stateInWords(action, '其他操作')),
    lifecycle && (stateLabels[lifecycle] ?? stateInWords(lifecycle)),
  ]
    .filter(Boolean)
    .join(' · ');

const labels: Readonly<Record<string, string>> = {
  text: '补充内容',
  media: '素材编号',
  patch: '修改内容',
  key: '字段',
  value: '新字段值',
  result_code: '结果',
  workflowState: '业务状态',
  taskId: '任务编号',
  simulated: '模拟',
  reason: '交接原因',
  resolution: '处理结果',
  summary: '交付说明',
  assignee: '对象',
  artifact_ref: '交付版本',
  dispatchedAt: '派工时间',
  proposal_digest: '方案摘要',
  digest: '确认摘要',
  handoff_id: '交接编号',
};

const actionLabels: Readonly<Record<string, string>> = {
  message: '补充需求',
  edit: '修改字段',
  propose_plan: '拟定方案和节点',
  accept_plan: '采纳候选方案',
  prepare: '生成送审预览',
  confirm: '确认提交',
  handoff: '转人工处理',
  handoff_resolve: '完成人工处理',
  claim: '认领处理',
  reconcile: '核对回执',
  cancel: '取消任务',
  ...lifecycleActionLabels,
  ...simulationActionLabels,
};

const stateLabels: Readonly<Record<string, string>> = { ...lifecyclePhaseLabels, ...casePhaseLabels, registered: '已登记', done: '已完成' };

function textOfValue(key: string, value: unknown): string {
  if (value === null || value === undefined || value === false) return '';
  if (value === true) return '是';
  if (key === 'budget' || key === 'allocatedAmount') return moneyText(value, '');
  if (Array.isArray(value)) return value.map((part) => textOfValue('', part)).join(value.some(asRecord) ? '\n' : '、');
  const row = asRecord(value);
  if (row)
    return 'nodeTitle' in row
      ? nodeText(row)
      : caseFactsOf(row)
          .facts.map((fact) => `${fact.label}：${fact.value}`)
          .join('；');
  const text = String(value);
  const isState = key === 'result_code' || key === 'workflowState';
  return fieldChoices(key)?.[text] ?? (isState ? (stateLabels[text] ?? stateInWords(text)) : text);
}

const nodeText = ({ seq, nodeTitle, allocatedAmount, expectedOutput }: Row): string =>
  [`${seq}. ${nodeTitle}`, moneyText(allocatedAmount, ''), expectedOutput].filter(Boolean).join(' · ');
