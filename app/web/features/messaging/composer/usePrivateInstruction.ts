import { useEffect, useRef, useState } from 'react';
import type { AgentPreferences } from '#web/features/messaging/runs/agentPreferences.ts';
import type { PrivateAgentRuns, PrivateRunFailure } from '#web/features/messaging/runs/usePrivateAgentRuns.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import type { Composer, InstructionFault } from './composerController.ts';
import type { Draft } from './draft.ts';

const imageTypes = ['image/png', 'image/jpeg', 'image/webp'];
const imageMaxBytes = 8 * 1024 * 1024;

/** Sends what stands in the composer to an agent of the user's own. Nobody else in the conversation sees it. */
export function usePrivateInstruction(composer: Composer, runs: PrivateAgentRuns, notify: (text: string) => void) {
  // Kept with the text: its writer may have gone on to another conversation.
  const { instructionFault: fault } = useController(composer);
  const setFault = composer.tellInstructionFault;
  const [isCancelling, setCancelling] = useState(false);
  const { localRunningIds } = runs.localConnector;
  const runningBefore = useRef(localRunningIds);

  const busyRun = fault?.busyRun;
  useEffect(() => {
    const wasRunning = runningBefore.current;
    runningBefore.current = localRunningIds;
    if (!busyRun) return;
    const hasLeft = wasRunning.has(busyRun.agentId) && !localRunningIds.has(busyRun.agentId);
    const hasEnded = runs.runs.some(
      ({ agentId, liveRunId, traceId, status }) =>
        agentId === busyRun.agentId &&
        ((busyRun.runId && liveRunId === busyRun.runId) || (busyRun.traceId && traceId === busyRun.traceId)) &&
        status !== 'queued' &&
        status !== 'running',
    );
    if (hasLeft || hasEnded) setFault(undefined);
  }, [busyRun, localRunningIds, runs.runs, setFault]);

  /** Whether the instruction has started. */
  async function send({ effort, permission, workingDirectory }: AgentPreferences): Promise<boolean> {
    const { draft } = composer.getState();
    const refusal = refusalOf(draft);
    const instruction = instructionIn(draft);
    if (refusal) setFault({ text: refusal });
    if (refusal || !instruction || !draft.agent) return false;
    const { agent, attachments } = draft;
    try {
      await composer.deliver(() =>
        runs.send({ agent, instruction, imageAttachmentId: attachments[0]?.attachmentId, effort, permission, workingDirectory }),
      );
      return true;
    } catch (failure) {
      await tell(failure, agent.id);
      return false;
    }
  }

  async function tell(failure: unknown, agentId: string) {
    const { code, traceId, activeRun }: Partial<PrivateRunFailure> = failure instanceof Error ? failure : {};
    const busy = code === 'AGENT_BUSY' ? { agentId, runId: '', traceId: '', ...activeRun } : undefined;
    const told: InstructionFault = { text: failureText(failure, '请求失败'), traceId, busyRun: busy };
    setFault(told);
    if (!busy) return;
    // The run may have ended in the meantime.
    const connector = await runs.localConnector.refresh();
    const isRunning = connector?.localSessions.some((session) => session.agentId === busy.agentId && session.activeRun) ?? true;
    if (!isRunning && composer.getState().instructionFault === told) setFault(undefined);
  }

  async function cancelBusyAgentRun(agentId: string, runId: string) {
    if (isCancelling) return;
    setCancelling(true);
    try {
      await runs.cancelAgentRun(agentId, runId);
      setFault(undefined);
      notify('已请求取消本机正在执行的任务');
    } catch (failure) {
      setFault({ ...composer.getState().instructionFault, text: failureText(failure, '请求失败') });
    }
    setCancelling(false);
  }

  return { fault, isCancelling, send, cancelBusyAgentRun, clearFault: () => setFault(undefined) };
}

export type PrivateInstruction = ReturnType<typeof usePrivateInstruction>;

function refusalOf({ replyTo, attachments: [attachment, another] }: Draft): string | undefined {
  if (replyTo) return '请移除引用后发送智能体指令。';
  if (another) return '智能体一次只能接收一张图片，请移除其余附件。';
  if (!attachment) return undefined;
  const { mimeType, byteSize, scanStatus } = attachment;
  const isFit = imageTypes.includes(mimeType) && byteSize <= imageMaxBytes && scanStatus === 'clean';
  return isFit ? undefined : '智能体支持扫描通过的 PNG、JPEG、WebP 图片，最大8MB。';
}

function instructionIn({ text, agent, attachments }: Draft): string {
  const mention = `@${agent?.displayName}`;
  const written = text.trim();
  const instruction = written.startsWith(mention) ? written.slice(mention.length).trim() : written;
  return instruction || (attachments.length > 0 ? '请分析这张图片。' : '');
}
