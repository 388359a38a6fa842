import type { BusinessId } from '#web/shared/api/businessId.ts';
import { connectLocalAgent } from '#web/shared/connector/agentFlows.ts';
import { connectorStoreFor } from '#web/shared/connector/connectorStore.ts';
import type { LocalRunRequest } from '#web/shared/connector/localRuns.ts';
import type { LocalConnectorSnapshot } from '#web/shared/connector/localState.ts';
import { fetchAttachmentBlob } from '#web/shared/files/attachmentFetch.ts';
import { attachmentDownloadPath } from '#web/shared/files/attachments.ts';
import { ensureAgentReady } from './agentReadiness.ts';
import { privateRunApi } from './privateRunApi.ts';
import { buildPrivateRunRequest, type PrivateInstruction } from './privateRunRequest.ts';
import type { PrivateAgent } from './privateRuns.ts';
import { forgetOwnAgents } from './useOwnAgents.ts';

interface Caller {
  readonly userId: BusinessId;
  readonly signal: AbortSignal;
  /** Says what the user waits for. */
  readonly stage: (text: string) => void;
  /** Agents that found Codex signed out. Connecting them again has their user sign it in. */
  readonly signedOut: Set<BusinessId>;
}

/** Gets all ready that a run needs: the agent, this computer and the image. */
export async function prepareRun(
  conversationId: BusinessId,
  wanted: PrivateInstruction,
  caller: Caller,
): Promise<Omit<LocalRunRequest, 'runId' | 'traceId'>> {
  const agent = await getAgentReady(wanted.agent.id, caller);
  // The agent's settings may have changed since it was chosen.
  const request = buildPrivateRunRequest(conversationId, { ...wanted, agent });
  const { revision, codexModel, sandboxMode, reasoningEffort, displayName } = agent;
  return {
    userId: caller.userId,
    agentId: request.agentId,
    conversationId: request.conversationId,
    instruction: request.instruction,
    reasoningEffort: request.reasoningEffort,
    sandboxMode: wanted.permission,
    workingDirectory: request.workingDirectory,
    agentConfig: { revision, codexModel, sandboxMode, reasoningEffort, displayName },
    image: request.imageAttachmentId ? await fetchImage(request.imageAttachmentId, caller) : undefined,
  };
}

function getAgentReady(agentId: BusinessId, { userId, signal, stage, signedOut }: Caller): Promise<PrivateAgent> {
  const connector = connectorStoreFor(userId);
  const isHeldBy = (snapshot: LocalConnectorSnapshot | undefined) =>
    snapshot?.localSessions.some((session) => session.agentId === agentId) ?? false;
  const assertCurrent = () => signal.throwIfAborted();
  return ensureAgentReady(agentId, {
    getAgent: () => privateRunApi.getAgent(agentId, signal),
    async enable() {
      await privateRunApi.enableAgent(agentId, signal);
      forgetOwnAgents();
    },
    isLocallyConnected: async () => !signedOut.has(agentId) && (isHeldBy(connector.getSnapshot()) || isHeldBy(await connector.refresh())),
    async connect(agent) {
      await connectLocalAgent(agent, userId, signal, assertCurrent, { stage });
      signedOut.delete(agentId);
    },
    stage,
    assertCurrent,
  });
}

async function fetchImage(attachmentId: BusinessId, { signal, stage }: Caller) {
  stage('正在准备输入图片…');
  const image = await fetchAttachmentBlob(attachmentDownloadPath(attachmentId), signal);
  signal.throwIfAborted();
  return encodeImageInput(image);
}

const sliceBytes = 32_768;

export async function encodeImageInput(image: Blob) {
  const bytes = new Uint8Array(await image.arrayBuffer());
  let text = '';
  // A call takes only so many arguments.
  for (let at = 0; at < bytes.length; at += sliceBytes) text += String.fromCharCode(...bytes.subarray(at, at + sliceBytes));
  // Plain http pages have no digests.
  const digest = await crypto.subtle?.digest('SHA-256', bytes);
  const sha256 = Array.from(new Uint8Array(digest ?? []), (byte) => byte.toString(16).padStart(2, '0')).join('');
  return { base64: btoa(text), mimeType: image.type || 'image/png', sha256 };
}
