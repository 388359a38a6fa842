import { agentStatus } from '#web/features/agents/ownAgents.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { inWindowTurn } from '#web/shared/async/windowLock.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { mergeEdits, rebaseEdits } from '#web/shared/commands/mergeEdits.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { fieldsLike } from '#web/shared/commands/useKeptFields.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { type AgentConfig, blankAgentConfig, isSameConfig, revisionAfter, validateAgentConfig } from './agentConfig.ts';
import { type Agent, agentRegistryApi, normalizeAgent } from './agentRegistryApi.ts';

/** What the user makes of an agent's configuration. */
export interface ConfigDraft {
  readonly config: AgentConfig;
  /** The agent as it was when they began. Only what differs from it is theirs. */
  readonly seen: AgentConfig;
  readonly revision: number;
}

/** A draft in which nothing is changed yet. */
export function draftOf(agent: Agent): ConfigDraft {
  const config = validateAgentConfig(agent);
  return { config, seen: config, revision: agent.revision };
}

export function readConfigDraft(value: unknown): ConfigDraft | undefined {
  const { config, seen, revision } =
    fieldsLike<ConfigDraft>({ config: blankAgentConfig, seen: blankAgentConfig, revision: 0 })(value) ?? {};
  return config && seen && revision !== undefined ? { config, seen, revision } : undefined;
}

/** The user's own changes, over what the agent has become meanwhile. */
export const overNewest = ({ config, seen }: ConfigDraft, newest: Agent): ConfigDraft => {
  const base = draftOf(newest);
  return { ...base, config: mergeEdits(seen, config, base.config) };
};

/** Whether something is changed in the draft that the agent does not show. */
export const isUnsaved = (draft: ConfigDraft, agent: Agent) => !isSameConfig(overNewest(draft, agent).config, agent);

/** The platform has disabled the agent, and nobody else can change it. */
export const isLocked = (agent: Agent) => agent.agentStatus === agentStatus.disabledByPlatform;

/** Why the user has to choose between the draft and the agent as it is now; empty when they need not. */
export function conflictIn(draft: ConfigDraft, agent: Agent): string {
  if (!isUnsaved(draft, agent)) return '';
  if (isLocked(agent)) return '智能体已被平台停用，本机输入已保留，请使用服务端配置。';
  const isOutdated = draft.revision !== agent.revision || !isSameConfig(draft.seen, agent);
  return isOutdated ? '服务端配置已变化，请选择保留本机修改或使用服务端配置。' : '';
}

/** Two windows that save at once would undo each other's changes. */
const inTurn = <Result>(agentId: BusinessId, work: () => Promise<Result>) => inWindowTurn(`telvaro-agent:${agentId}`, work);

async function readOwn(agentId: BusinessId): Promise<Agent> {
  const viewerId = currentUserId() ?? '';
  return normalizeAgent((await agentRegistryApi.detail(agentId)).raw, { viewerId });
}

/** Saves the user's own changes over what the agent has become. It counts once the registry shows exactly what was sent. */
export const saveOverNewest = (agentId: BusinessId, draft: ConfigDraft, expectSameUser: () => void): Promise<Agent> =>
  inTurn(agentId, async () => {
    const held = await readOwn(agentId);
    expectSameUser();
    // The revision does not tell of another window's new name.
    const { isDisputed } = rebaseEdits({ before: draft.seen, typed: draft.config }, draftOf(held).config);
    if (isDisputed) throw new RequestError('另一处刚改过同样的内容，请核对后再保存', { code: 409, httpStatus: 409 });
    const config = validateAgentConfig(overNewest(draft, held).config);
    const revision = revisionAfter({ ...held, revision: draft.revision }, config);
    // An earlier sending may have arrived though its answer was lost.
    if (isSameConfig(config, held)) return held;
    return confirmWrite({
      send: () => agentRegistryApi.update(agentId, config, draft.revision),
      readBack: () => readOwn(agentId),
      confirms: (seen) => isSameConfig(seen, config) && seen.revision === revision,
      mismatchText: '保存后的详情尚未确认本次七项配置',
    });
  });

const inputKept = '；本机输入已保留。';

/** Changes the configuration of an agent. */
export function createConfigController(agentId: BusinessId) {
  // Whoever left while the agent was being saved, and comes back, finds it saved.
  const controller = createRecordController({ read: () => inTurn(agentId, () => readOwn(agentId)), fallback: '操作失败，请重新读取确认' });
  return {
    ...controller,
    /** `onSaved`: the draft need not be kept any longer. */
    async save(draft: ConfigDraft, onSaved: () => void): Promise<void> {
      const { data } = controller.getState();
      try {
        if (data && isLocked(data)) throw new Error('此智能体已被平台停用，不能修改配置。');
        validateAgentConfig(draft.config);
      } catch (fault) {
        return controller.showProblem('save', failureText(fault, ''));
      }
      await controller.perform({
        name: 'save',
        content: draft,
        send: (_requestId, { expectSameUser }) => saveOverNewest(agentId, draft, expectSameUser).then(onSaved),
        done: () => savedText,
        refused: '保存失败',
        explain: (message) => `${message}${inputKept}`,
        unconfirmed: (reason) => reason.replace(inputKept, '；请重新读取确认结果，不会重复提交。'),
        rereads: ['refused', 'unconfirmed'],
      });
    },
  };
}

export const savedText = '配置已保存，详情读取已确认。';
