import { type ReactNode, useRef, useState } from 'react';
import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import type { ClaimableAgent } from '#web/features/task-lifecycle/taskRecords.ts';
import type { TaskView } from '#web/features/task-lifecycle/taskView.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { type LatestRead, useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { claimOffer, wholeDeliveryOffer } from './claimOffer.ts';
import { type ClaimRecord, type ClaimTarget, claimedNodeId, needsAgent } from './claimRecord.ts';
import { claimErrorText } from './claimTexts.ts';

interface ClaimConfirmDialogProps {
  readonly target: ClaimTarget;
  /** Missing while the task cannot be read. */
  readonly view?: TaskView | undefined;
  /** An open claim takes the place of the one that the user chose: confirming carries it on. */
  readonly held?: ClaimRecord | undefined;
  readonly busy: boolean;
  readonly onCancel: () => void;
  readonly onConfirm: (target: ClaimTarget, agentId?: BusinessId) => void;
}

export function ClaimConfirmDialog({ target: chosenTarget, view, held, busy, onCancel, onConfirm }: ClaimConfirmDialogProps) {
  const translate = useTranslate();
  const target = held?.target ?? chosenTarget;
  const isForAgent = needsAgent(target);
  const agents = useClaimableAgents(isForAgent);
  const [picked, pick] = useState<BusinessId>();
  const onlyAgent = agents.data?.length === 1 ? agents.data[0]?.agentId : undefined;
  const agentId = held ? held.agentId : (picked ?? onlyAgent);

  return (
    <ClaimDialog
      eyebrow="领取操作确认"
      title={target.kind === 'task' ? translate('确认整单领取') : `${translate('确认领取：')}${target.node.title || translate('当前节点')}`}
      text={target.kind === 'task' ? '服务端会锁定任务与全部正式节点，状态冲突时不会留下部分领取结果。' : nodeClaimText}
      busy={busy}
      wayOut={{ text: '暂不领取', onCancel, tracks: ['pages/TaskDetailPage.onCancel', 'pages/TaskDetailPage.onCancel.2'] }}
      confirm={{
        text: '确认并生成回执',
        track: 'pages/TaskDetailPage.onConfirm',
        disabled: isForAgent && !agentId,
        onConfirm: () => onConfirm(target, agentId),
      }}
    >
      <Facts look="is-rows tv-well" items={claimOffer(target, view)} />
      {isForAgent && (
        <AgentChoice isWholeTask={target.kind === 'task'} agents={agents} chosen={agentId} isFixed={Boolean(held)} onPick={pick} />
      )}
      <ProofDetails
        items={[
          { label: '节点 ID', value: claimedNodeId(target) },
          { label: '请求编号', value: held?.requestId ?? target.requestId },
        ]}
        track="pages/TaskDetailPage.claimProof"
      />
    </ClaimDialog>
  );
}

const nodeClaimText = '服务端会重新校验人工审核、支付、当日接单负荷和节点状态；页面显示可领不代表绕过最终事务校验。';

type ClaimableAgents = LatestRead<readonly ClaimableAgent[]>;

const useClaimableAgents = (areNeeded: boolean): ClaimableAgents =>
  useLatestRead(
    async (signal) => {
      if (!areNeeded) return [];
      return taskApi.getClaimableAgents({ signal }).catch((failure: unknown) => {
        throw new Error(claimErrorText(failure));
      });
    },
    [areNeeded],
    { fallback: '' },
  );

interface AgentChoiceProps {
  readonly isWholeTask: boolean;
  readonly agents: ClaimableAgents;
  readonly chosen: BusinessId | undefined;
  /** The claim was sent with this agent already. */
  readonly isFixed: boolean;
  readonly onPick: (agentId: BusinessId) => void;
}

function AgentChoice({ isWholeTask, agents: { data = [], isReading, error }, chosen, isFixed, onPick }: AgentChoiceProps) {
  const translate = useTranslate();
  return (
    <fieldset className="tv-field" disabled={isFixed}>
      <legend className="tv-label">
        {translate(isWholeTask ? '选择执行 AI 节点的智能体（整单里的 AI 节点都由它执行）' : '选择执行这个节点的智能体')}
      </legend>
      {isReading && <p className="tv-hint">{translate('正在读取本机在线的智能体…')}</p>}
      {error && (
        <p className="tv-error" role="alert">
          {error}
        </p>
      )}
      {!isReading && !error && data.length === 0 && (
        <p className="tv-hint">
          {translate('没有可接单的智能体。接 AI 节点需要一个已上架过审、并且此刻在线的智能体， 请先启动本机智能体再回来接单。')}
        </p>
      )}
      {data.map(({ agentId, agentName, codexModel }) => (
        <label className="tv-check" key={agentId}>
          <input
            type="radio"
            name="claim-agent"
            checked={agentId === chosen}
            data-track="pages/TaskDetailPage.input"
            onChange={() => onPick(agentId)}
          />
          <span>
            {agentName || translate('未命名智能体')}
            <small>{codexModel}</small>
          </span>
        </label>
      ))}
    </fieldset>
  );
}

interface WholeDeliveryDialogProps {
  readonly view: TaskView;
  readonly busy: boolean;
  readonly onCancel: () => void;
  readonly onConfirm: () => void;
}

/** A task without nodes is taken whole. */
export const WholeDeliveryDialog = ({ view, busy, onCancel, onConfirm }: WholeDeliveryDialogProps) => (
  <ClaimDialog
    eyebrow="领取操作确认"
    title="确认整单领取"
    text="这条任务不拆节点，由一个人整体完成并交付。"
    busy={busy}
    wayOut={{ text: '暂不领取', onCancel, tracks: ['pages/TaskDetailPage.onCancel.5', 'pages/TaskDetailPage.onCancel.6'] }}
    confirm={{ text: '确认领取', track: 'pages/TaskDetailPage.onConfirm.3', onConfirm }}
  >
    <Facts look="is-rows tv-well" items={wholeDeliveryOffer(view)} />
  </ClaimDialog>
);

interface WorkloadConfirmDialogProps {
  /** What the service says of the user's day. */
  readonly message: string;
  readonly busy: boolean;
  readonly onCancel: () => void;
  readonly onConfirm: () => void;
}

export const WorkloadConfirmDialog = ({ message, busy, onCancel, onConfirm }: WorkloadConfirmDialogProps) => (
  <ClaimDialog
    eyebrow="工作负荷提醒"
    title="今天接单时间已经很长了"
    text={message || '今天在单时间已超过平台建议的时长，确认要继续接单吗？'}
    busy={busy}
    wayOut={{ text: '先休息，不领了', onCancel, tracks: ['pages/TaskDetailPage.onCancel.3', 'pages/TaskDetailPage.onCancel.4'] }}
    confirm={{ text: '仍要继续领取', track: 'pages/TaskDetailPage.onConfirm.2', onConfirm }}
  >
    <WorkloadHint />
  </ClaimDialog>
);

function WorkloadHint() {
  const translate = useTranslate();
  return <p className="tv-hint">{translate('确认后按刚才的领取范围重新提交，本次确认会留痕；到达平台的强制休息上限后将无法再领取。')}</p>;
}

interface ClaimDialogProps {
  readonly eyebrow: string;
  readonly title: string;
  readonly text: string;
  readonly busy: boolean;
  /** The element codes are those of the close button and of the button with the text. */
  readonly wayOut: { readonly text: string; readonly onCancel: () => void; readonly tracks: readonly [string, string] };
  readonly confirm: { readonly text: string; readonly track: string; readonly disabled?: boolean; readonly onConfirm: () => void };
  readonly children: ReactNode;
}

function ClaimDialog({ eyebrow, title, text, busy, wayOut, confirm, children }: ClaimDialogProps) {
  const translate = useTranslate();
  const confirmButton = useRef<HTMLButtonElement>(null);
  return (
    <ModalDialog open label={translate(title)} busy={busy} cancelOnBackdrop initialFocus={confirmButton} onCancel={wayOut.onCancel}>
      <DialogHead
        eyebrow={translate(eyebrow)}
        title={translate(title)}
        closeLabel={translate('关闭确认对话框')}
        track={wayOut.tracks[0]}
        disabled={busy}
        onClose={wayOut.onCancel}
      >
        {translate(text)}
      </DialogHead>
      <div className="tv-dialog-body">{children}</div>
      <div className="tv-dialog-foot">
        <CommandButton text={wayOut.text} disabled={busy} track={wayOut.tracks[1]} onPress={wayOut.onCancel} />
        <button
          ref={confirmButton}
          className="tv-button is-primary"
          type="button"
          aria-busy={busy}
          disabled={busy || confirm.disabled}
          data-track={confirm.track}
          onClick={confirm.onConfirm}
        >
          {busy && <span className="tv-spinner" />}
          {translate(busy ? '正在提交事务' : confirm.text)}
        </button>
      </div>
    </ModalDialog>
  );
}
