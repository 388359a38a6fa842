import type { PrivateRun } from './privateRuns.ts';

export interface PrivateAgentPanelProps {
  readonly run: PrivateRun;
  readonly part: 'instruction' | 'reply';
  /** The run was changed here: its row has to be read again. */
  readonly onChanged: () => void;
  /** The reply now stands in the conversation too. */
  readonly onForwarded: () => void;
}

/** Not built yet: shows one part of a private run. */
export const PrivateAgentPanel = ({ run, part }: PrivateAgentPanelProps) => (
  <p className="tv-message-line">{part === 'instruction' ? run.instruction : run.reply}</p>
);
