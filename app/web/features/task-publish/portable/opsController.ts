import { pickNumber, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { createOperations } from '#web/shared/commands/runOperation.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';
import { workflowApi } from './workflowApi.ts';

/** How the service gets on with everybody's cases. */
export type OpsSummary = Readonly<ReturnType<typeof toOpsSummary>>;

interface OpsState {
  readonly summary?: OpsSummary | undefined;
  readonly running: boolean;
  readonly error: string;
}

export function createOpsController() {
  const { getState, subscribe, set, run, stop } = createControllerFrame<OpsState>({
    initial: { running: false, error: '' },
    isCurrent: captureSession(),
  });
  const perform = createOperations(run, {
    setRunning: (running) => set({ running }),
    // Old figures beside a failure would pass for new ones.
    setError: (error) => set(error ? { error, summary: undefined } : { error }),
  });
  return {
    getState,
    subscribe,
    stop,
    read: () =>
      perform(async (signal, alive) => {
        const summary = toOpsSummary(recordOrEmpty(await workflowApi.getOpsSummary(signal)));
        if (alive()) set({ summary });
      }, '运营指标读取失败'),
  };
}

function toOpsSummary(row: Row) {
  const count = (name: string) => pickNumber(row, name) ?? 0;
  const switches = recordOrEmpty(row.switches);
  return {
    asOf: new Date(count('as_of_unix') * 1000),
    unfinishedCommands: count('unfinished_commands'),
    stalledThresholdSeconds: count('stalled_threshold_seconds'),
    stalledCommands: count('stalled_commands'),
    untracedCommands: count('untraced_commands'),
    receiptUnknownCases: count('receipt_unknown_cases'),
    unclaimedHandoffs: count('unclaimed_handoffs'),
    acceptsNew: switches.accept_new === true,
    writesLive: switches.live_writes === true,
    phases: recordOrEmpty(row.phases),
  };
}
