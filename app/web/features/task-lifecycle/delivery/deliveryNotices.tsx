import { Undo2 } from 'lucide-react';
import type { ReactNode } from 'react';
import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import { EndedStates, workflowStateOf } from '#web/features/task-lifecycle/taskRules.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';

interface ReworkNoticeProps {
  readonly title: string;
  /** What the publisher wrote. */
  readonly reason: string;
  readonly hint?: string;
}

/** Why the last version came back; nothing when none did. */
export function ReworkNotice({ title, reason, hint }: ReworkNoticeProps) {
  const translate = useTranslate();
  if (!reason) return null;
  return (
    <section className="tv-notice is-warning" aria-label={translate('返工意见')}>
      <Undo2 className="tv-icon" aria-hidden />
      <div>
        <strong>{translate(title)}</strong>
        <p className="tv-lines">{reason}</p>
        {hint && <p>{translate(hint)}</p>}
      </div>
    </section>
  );
}

interface ClosedDeliveryProps {
  readonly label: string;
  readonly title: string;
  readonly task: TaskDetail;
  /** That of the node, or of the whole. */
  readonly state: string;
  /** Holds before what follows from the state. */
  readonly reason?: string | false;
  readonly children?: ReactNode;
}

/** Takes the place of the form while nothing can be delivered, and says why. */
export function ClosedDelivery({ label, title, task, state, reason, children }: ClosedDeliveryProps) {
  const translate = useTranslate();
  const isLost = EndedStates.has(workflowStateOf(task)) && !doneStates.includes(state);
  const text = isLost ? '任务已经结束，不能再提交交付。' : closedTexts.get(state);
  return (
    <Panel title={title} heading="h3" aria-label={translate(label)}>
      <p className="tv-hint">{translate(reason || (text ?? '当前服务端未开放提交，请核对任务、托管、争议和承接状态。'))}</p>
      {children}
    </Panel>
  );
}

const doneStates = ['completed', 'accepted', 'decided'];
const closedTexts = new Map([
  ['submitted', '当前版本正在等待验收，不能覆盖；被退回后才可提交新版本。'],
  ['completed', '节点已验收通过，交付记录不再变化。'],
  ['accepted', '整单已验收通过，交付记录不再变化。'],
  ['decided', '整单已由平台裁决，交付记录不再变化。'],
  ['arbitration', '节点正在争议处理中，暂时不能提交新版本。'],
]);
