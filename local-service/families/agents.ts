import { randomUUID } from 'node:crypto';
import type { Core, Endpoints } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';
import { demoUsers } from '#local-service/demoUsers.ts';

const enabled = 1;
const disabled = 2;
const disabledByPlatform = 3;

/** A computer on which an agent takes work: anybody's, or only its owner's from elsewhere. */
interface HostedDevice {
  readonly deviceId: string;
  readonly machineName: string;
  allowCommercial: boolean;
}

const demoIds = new Set(Object.values(demoUsers).map(({ id }) => id));

/** The agents that a user has registered. They run on the user's own computer. */
export function agents({ newId }: Core) {
  const agentsOf = perUser((userId) =>
    demoIds.has(userId)
      ? [
          agent('小助手', enabled, 'read-only', 'medium'),
          agent('表格整理', disabled, 'workspace-write', 'high'),
          agent('旧版翻译', disabledByPlatform, 'read-only', 'low'),
        ]
      : [],
  );

  const agent = (displayName: string, agentStatus: number, sandboxMode: string, reasoningEffort: string) => ({
    id: newId(),
    displayName,
    agentStatus,
    executionType: 'codex_local',
    revision: 1,
    codexModel: 'gpt-5-codex',
    sandboxMode,
    reasoningEffort,
    localConnected: false,
    declaredAuthMode: 'chatgpt',
    hostedDevices: [] as HostedDevice[],
  });

  /** Those that could take on work now. */
  const readyAgentsOf = (userId: bigint) => agentsOf(userId).filter(({ agentStatus }) => agentStatus === enabled);

  const agentOf = (userId: bigint, agentId: bigint) =>
    found(
      agentsOf(userId).find(({ id }) => id === agentId),
      '智能体不存在，或不属于当前账号',
    );

  const endpoints: Endpoints = {
    'GET aiagent/agent/page': ({ user }) => ({ list: agentsOf(user.id), total: agentsOf(user.id).length }),
    'GET node/agent/claimable-agents': ({ user }) => ({
      list: readyAgentsOf(user.id).map(({ id, displayName, codexModel }) => ({ agentId: id, agentName: displayName, codexModel })),
    }),
    'GET aiagent/agent/:id': ({ user, path }) => agentOf(user.id, path.id('id')),
    'POST aiagent/agent/:id/enable': ({ user, path }) => {
      const known = agentOf(user.id, path.id('id'));
      if (known.agentStatus === disabledByPlatform) refuse(403, '该智能体已被平台停用');
      known.agentStatus = enabled;
    },
    /** The connector reads from the ticket whom it admits. */
    'POST aiagent/agent/:id/runner-ticket': ({ user, path, body }) => {
      const known = agentOf(user.id, path.id('id'));
      const deviceId = body.text('deviceId', '');
      if (deviceId) {
        const device = { deviceId, machineName: body.text('machineName', ''), allowCommercial: body.flag('allowCommercial', true) };
        known.hostedDevices = [...known.hostedDevices.filter((one) => one.deviceId !== deviceId), device];
      }
      return { ticket: `${user.id}.${known.id}.${randomUUID()}` };
    },
    'POST aiagent/agent/:id/runner-scope': ({ user, path, body }) => {
      const deviceId = body.text('deviceId');
      const device = found(
        agentOf(user.id, path.id('id')).hostedDevices.find((one) => one.deviceId === deviceId),
        '该智能体未在这台电脑托管',
      );
      device.allowCommercial = body.flag('allowCommercial');
    },
  };
  return { endpoints, agentOf, agentsOf, readyAgentsOf };
}
