import { type Effort, longestDirectory, type PermissionChoice } from './agentPreferences.ts';
import { checkRunTarget, type PrivateAgent, sandboxModeOf } from './privateRuns.ts';

/** What the user wants of an agent. */
export interface PrivateInstruction {
  readonly agent: PrivateAgent;
  readonly instruction: string;
  readonly imageAttachmentId: string | undefined;
  readonly effort: Effort;
  readonly permission: PermissionChoice;
  readonly workingDirectory: string;
}

/** The same as the service keeps it. */
export type PrivateRunRequest = Readonly<ReturnType<typeof buildPrivateRunRequest>>;

/** Fails with the reason when no agent could do this. */
export function buildPrivateRunRequest(conversationId: unknown, wanted: PrivateInstruction) {
  const { agent, instruction, imageAttachmentId, effort, permission } = wanted;
  const workingDirectory = wanted.workingDirectory.trim();
  const request = {
    agentId: checkRunTarget(agent.id),
    conversationId: checkRunTarget(conversationId),
    instruction,
    reasoningEffort: effort,
    /** Absent when the run follows the agent's own setting. */
    sandboxMode: permission || undefined,
    workingDirectory: workingDirectory || undefined,
    imageAttachmentId: imageAttachmentId ? checkRunTarget(imageAttachmentId) : undefined,
  };
  const isMissing = !workingDirectory && sandboxModeOf(permission, agent.sandboxMode) === 'workspace-write';
  const fault = isMissing ? missingDirectory : workingDirectory && directoryFault(workingDirectory);
  if (fault) throw Object.assign(new Error(fault.text), { code: fault.code });
  return request;
}

interface DirectoryFault {
  readonly code: string;
  readonly text: string;
}

const missingDirectory: DirectoryFault = { code: 'WORKDIR_REQUIRED', text: '读写权限需要指定当前电脑上的本地工作目录' };

const directoryRules: readonly (DirectoryFault & { readonly isBroken: (path: string) => boolean })[] = [
  {
    isBroken: (path) => path.length > longestDirectory || /\p{Cc}/u.test(path),
    code: 'WORKDIR_INVALID',
    text: '请输入当前电脑上的有效绝对项目路径',
  },
  {
    isBroken: (path) => /^(\\\\|\/\/)/.test(path),
    code: 'WORKDIR_FORBIDDEN',
    text: '不支持网络共享路径（UNC），请选择本机磁盘上的项目文件夹',
  },
  {
    isBroken: (path) => !/^([a-z]:[\\/]|\/)./i.test(path),
    code: 'WORKDIR_INVALID',
    text: '请输入当前电脑上的绝对工作目录（例如 D:\\product\\vizid-sys）',
  },
];

/** Why an agent cannot work in this folder. */
export const directoryFault = (path: string): DirectoryFault | undefined => directoryRules.find(({ isBroken }) => isBroken(path));
