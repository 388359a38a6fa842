import type { Row } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import { connectorRequest, readRecord } from './connectorRequest.ts';

/** The owner's record of an agent, whole as the service gave it. */
export interface AgentRecord {
  readonly id: BusinessId;
  readonly declaredAuthMode?: string | undefined;
}

/** The answer to an attempt. A refusal is no error here, because its code decides what the user is asked for next. */
export interface ConnectorOutcome {
  readonly ok: boolean;
  readonly result: Row;
}

export const connectLocalSession = (userId: BusinessId, agent: AgentRecord, signal: AbortSignal) =>
  attempt('/local/connect', { userId, agent, testModel: false }, signal);

export const testLocalSession = (userId: BusinessId, agent: AgentRecord, signal: AbortSignal) =>
  attempt('/local/test', { userId, agent }, signal);

/** Without an agent all of the user's are disconnected. */
export const disconnectLocalSession = (userId: BusinessId, agentId?: BusinessId, signal?: AbortSignal) =>
  connectorRequest('/local/disconnect', {
    body: { userId, ...(agentId ? { agentId } : { all: true }) },
    signal,
    fallback: '断开本机连接失败',
  });

interface HostedConnection {
  readonly ticket: string;
  readonly userId: BusinessId;
  readonly testModel: boolean;
  readonly allowCommercial: boolean;
}

export const connectHostedSession = (connection: HostedConnection, signal: AbortSignal) => attempt('/hosted/connect', connection, signal);

/** For connectors that cannot hold local sessions yet. */
export const connectLegacyHosting = (ticket: string, signal: AbortSignal) => attempt('/connect', { ticket }, signal);

export const setHostedScope = (agentId: BusinessId, allowCommercial: boolean, userId: BusinessId, signal?: AbortSignal) =>
  connectorRequest('/hosted/scope', { body: { agentId, allowCommercial, userId }, signal, fallback: '更新托管范围失败' });

export const disconnectHostedSession = (agentId: BusinessId, userId: BusinessId, signal?: AbortSignal) =>
  connectorRequest('/hosted/disconnect', { body: { agentId, userId }, signal, fallback: '关闭本机接单托管失败' });

/** Tells the connector in which folder the user works. It may fail: nothing depends on it. */
export async function registerLocalWorkspace(userId: BusinessId | null, directory: string): Promise<void> {
  const workingDirectory = directory.trim();
  if (!userId || !workingDirectory) return;
  await connectorRequest('/local/workspaces', { body: { userId, workingDirectory }, limit: 4_000 }).catch(() => undefined);
}

const attempt = (path: string, body: object, signal: AbortSignal): Promise<ConnectorOutcome> =>
  connectorRequest(path, {
    body,
    signal,
    traceId: newRequestId(),
    answer: async (response) => ({ ok: response.ok, result: (await readRecord(response)) ?? {} }),
  });
