import { type AgentPreferences, type Effort, type PermissionChoice, preferencesInForce } from './agentPreferences.ts';

interface OptionProps<Value> {
  readonly value: Value;
  readonly onChange: (value: Value) => void;
  readonly disabled: boolean;
}

export interface AgentWorkingDirectoryProps extends OptionProps<string> {
  /** While a folder is being chosen nothing can be sent. */
  readonly onBusyChange: (busy: boolean) => void;
  readonly permission: PermissionChoice;
  readonly defaultSandboxMode: string | undefined;
}

/** Not built yet: what the agent may do on this computer. */
export const AgentPermission = (_: OptionProps<PermissionChoice>) => null;

/** Not built yet: how hard the agent thinks. */
export const AgentEffort = (_: OptionProps<Effort>) => null;

/** Not built yet: the folder in which the agent works. */
export const AgentWorkingDirectory = (_: AgentWorkingDirectoryProps) => null;

export interface AgentPreferenceControls extends AgentPreferences {
  readonly setPermission: (permission: PermissionChoice) => void;
  readonly setWorkingDirectory: (workingDirectory: string) => void;
  readonly setEffort: (effort: Effort) => void;
}

const ignore = () => undefined;

/** Not built yet: what the user chose for private runs in this conversation, kept in the window's storage. */
export const useAgentPreferences = (
  _userId: string | null,
  _conversationId: string,
  _agentId: string,
  agentEffort: string | undefined,
): AgentPreferenceControls => ({
  ...preferencesInForce(undefined, agentEffort),
  setPermission: ignore,
  setWorkingDirectory: ignore,
  setEffort: ignore,
});
