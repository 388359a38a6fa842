import type { BusinessId } from '#web/shared/api/businessId.ts';
import type { PrivateAgent } from './privateRuns.ts';

export interface ReadinessSteps {
  readonly getAgent: () => Promise<PrivateAgent>;
  readonly enable: () => Promise<unknown>;
  readonly isLocallyConnected: () => Promise<boolean>;
  readonly connect: (agent: PrivateAgent) => Promise<unknown>;
  readonly stage: (text: string) => void;
  /** Fails when the account or the conversation has changed. */
  readonly assertCurrent: () => void;
}

const kept = '原指令已保留。';

/** Has an agent enabled and connected to this computer, whatever state it was left in. */
export async function ensureAgentReady(agentId: BusinessId, steps: ReadinessSteps): Promise<PrivateAgent> {
  const run = async <T>(stage: string, step: () => Promise<T>, failed: string): Promise<T> => {
    steps.stage(stage);
    const outcome = await step().catch((failure) => {
      steps.assertCurrent();
      throw new Error(`${causeOf(failure)}${failed} 原指令已保留，处理后可再次发送。`, { cause: failure });
    });
    steps.assertCurrent();
    return outcome;
  };

  const agent = await run(
    '正在检查智能体配置…',
    steps.getAgent,
    '无法读取智能体状态，请检查网络和登录状态，并在“我的智能体”确认该配置属于当前账号。',
  );
  const refusal = refusalOf(agent, agentId);
  if (refusal) throw new Error(refusal + kept);

  if (agent.agentStatus !== 1) {
    await run('正在自动启用智能体…', steps.enable, '自动启用失败，请到“我的智能体”检查配置和启用权限；平台停用需联系平台处理。');
  }
  const ready = { ...agent, agentStatus: 1 };
  if (!(await steps.isLocallyConnected())) {
    await run(
      '正在连接本机智能体…',
      () => steps.connect(ready),
      '自动连接未完成。未登录时请在登录窗口完成授权；请确认客户端已启动、浏览器允许本地网络访问。模型不可用时可在“我的智能体 → 配置”调整。',
    );
    if (!(await steps.isLocallyConnected()))
      throw new Error(`本机连接器尚未确认该智能体上线。请在“我的智能体”点击“连接本机”，检查 Codex 登录和配置后再次发送。${kept}`);
  }
  steps.assertCurrent();
  return ready;
}

/** Why the agent cannot be got ready from here. */
function refusalOf({ id, agentStatus, executionType }: PrivateAgent, agentId: BusinessId): string | undefined {
  if (id !== agentId) return '智能体配置不匹配，请在“我的智能体”重新选择。';
  if (agentStatus === 3) return '该智能体已被平台停用，无法自动启用。请联系平台处理，或在“我的智能体”选择其他配置。';
  if (executionType !== undefined && executionType !== 'codex_local')
    return '该智能体使用外部服务，请到“我的智能体”的外部服务配置检查授权和连接。';
  return undefined;
}

function causeOf(failure: unknown): string {
  if (!(failure instanceof Error) || !failure.message) return '';
  const isEnded = failure.name === 'AbortError' || failure.name === 'TimeoutError';
  return isEnded ? '连接检查已超时或取消。' : failure.message.replace(/。?$/, '。');
}
