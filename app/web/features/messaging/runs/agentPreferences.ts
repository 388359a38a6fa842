import { asRecord } from '#web/shared/api/answerReaders.ts';
import { readBusinessId } from '#web/shared/api/businessId.ts';

/** How hard an agent thinks, in the order in which it is offered. */
export const effortLevels = ['low', 'medium', 'high', 'xhigh'] as const;
export type Effort = (typeof effortLevels)[number];

/** What an agent may do on this computer; empty for what its own settings say. */
export const permissionChoices = ['', 'read-only', 'workspace-write'] as const;
export type PermissionChoice = (typeof permissionChoices)[number];

/** What the user chose for private runs in one conversation. */
export interface AgentPreferences {
  readonly workingDirectory: string;
  readonly permission: PermissionChoice;
  readonly effort: Effort;
}

export const longestDirectory = 1_024;

/** The storage key: version 2 is kept by user and conversation, version 1 was by agent too. Empty when one of the ids is none. */
export function agentPreferencesKey(version: 1 | 2, ...ids: readonly unknown[]): string {
  const known = ids.map(readBusinessId).flatMap((read) => ('id' in read ? read.id : []));
  return known.length === ids.length ? `telvaro:private-agent-preferences:v${version}:${known.join(':')}` : '';
}

/** What of a stored record can still be used. */
export function toAgentPreferences(value: unknown): Partial<AgentPreferences> | undefined {
  const { workingDirectory, permission, effort } = asRecord(value) ?? {};
  const usable = {
    ...(typeof workingDirectory === 'string' && workingDirectory.length <= longestDirectory && { workingDirectory }),
    ...(isOneOf(permissionChoices, permission) && { permission }),
    ...(isOneOf(effortLevels, effort) && { effort }),
  };
  return Object.keys(usable).length > 0 ? usable : undefined;
}

export const preferencesInForce = (chosen: Partial<AgentPreferences> | undefined, agentEffort: unknown): AgentPreferences => ({
  workingDirectory: '',
  permission: '',
  effort: isOneOf(effortLevels, agentEffort) ? agentEffort : 'medium',
  ...chosen,
});

const isOneOf = <Value extends string>(values: readonly Value[], value: unknown): value is Value =>
  (values as readonly unknown[]).includes(value);
