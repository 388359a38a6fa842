import { agentStatus, type OwnAgent } from '#web/features/agents/ownAgents.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

export interface AgentToolEntry {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly isOpenSource: boolean;
}

const tool = (id: string, name: string, description: string): AgentToolEntry => ({ id, name, description, isOpenSource: false });
const openTool = (id: string, name: string, description: string): AgentToolEntry => ({ id, name, description, isOpenSource: true });

/** The programs that may one day run agents on the user's computer. Only Codex can be connected now. */
export const agentTools: readonly AgentToolEntry[] = [
  tool('codex', 'Codex', '项目开发、文件处理与任务执行'),
  tool('claude-code', 'Claude Code', '代码开发与终端任务'),
  tool('cursor', 'Cursor', '项目开发与代码协作'),
  tool('copilot', 'GitHub Copilot', '开发协作与代码任务'),
  tool('trae', 'TRAE / SOLO', '开发与工作任务'),
  tool('qoder', 'Qoder', '项目开发与自动化'),
  tool('workbuddy', 'WorkBuddy', '办公与资料处理'),
  tool('antigravity', 'Google Antigravity', '开发与多步骤任务'),
  tool('cowork', 'Claude Cowork', '文档、表格与办公协作'),
  tool('doubao', '豆包模型', '模型 API；不控制豆包桌面客户端'),
  openTool('opencode', 'OpenCode', '本地项目与终端执行'),
  openTool('goose', 'Goose', '通用任务与工具协作'),
  openTool('openclaw', 'OpenClaw', '个人助手与持续任务'),
  openTool('cline', 'Cline', '文件修改与开发任务'),
  openTool('qwen-code', 'Qwen Code', '终端开发与项目任务'),
  openTool('openhands', 'OpenHands', '软件开发与隔离执行'),
  openTool('aider', 'Aider', '代码修改与 Git 协作'),
  openTool('open-interpreter', 'Open Interpreter', '本地执行与开放模型任务'),
];

export const isConnectable = ({ id }: AgentToolEntry) => id === 'codex';

export const toolFilters = {
  all: { label: '全部工具', has: () => true },
  connectable: { label: '已对接', has: isConnectable },
  open: { label: '开源', has: (entry) => entry.isOpenSource },
} satisfies Record<string, { readonly label: string; readonly has: (entry: AgentToolEntry) => boolean }>;

export function toolKind({ id, isOpenSource }: AgentToolEntry): 'open' | 'cloud' | 'desktop' {
  if (isOpenSource) return 'open';
  return id === 'doubao' ? 'cloud' : 'desktop';
}

/** Whom the switch of Codex ends. */
export const codexConnections = (agents: readonly OwnAgent[], connectedIds: ReadonlySet<BusinessId>) =>
  agents.filter((agent) => agent.agentStatus === agentStatus.enabled && connectedIds.has(agent.id));

/** Whom the switch of Codex offers to connect: the one that is named after it, if there is one. */
export function agentToStart(agents: readonly OwnAgent[]): OwnAgent | undefined {
  const usable = agents.filter((agent) => agent.agentStatus !== agentStatus.disabledByPlatform);
  return usable.find(({ displayName }) => displayName.toLowerCase().includes('codex')) ?? usable[0];
}
