/** Finds, starts, restarts and stops the local connector. */
import type { ConnectorDetails, ConnectorStatus } from './bridge.ts';

/** The health answer of the connector in use, and how to reach it. */
export interface StartedConnector {
  readonly service: string;
  readonly version: number;
  readonly authRequired?: boolean;
  readonly deviceId?: string;
  readonly machineName?: string;
  readonly reused: boolean;
  readonly port: number;
  readonly baseUrl: string;
  readonly authToken?: string;
}

export interface ConnectorSupervisor {
  status(): ConnectorStatus;
  /**
   * Reuses or starts a connector. A failure has a message for users. Without interaction nothing is asked, a missing Codex program
   * gives nothing, and every failure also ends in the state "error".
   */
  ensure(options: { readonly interactive: boolean }): Promise<StartedConnector | undefined>;
  /** The user picks another Codex program; the connector starts with it. */
  choose(): Promise<StartedConnector>;
  /** Asks the connector in use how it is. */
  info(): Promise<ConnectorDetails>;
  /** Whether a child of the host runs, which a quit has to wait for. */
  ownsChild(): boolean;
  /** For good, because the host quits: gracefully first. Nothing starts after this. */
  stop(): Promise<void>;
  /** Ends the child at once: the process itself is ending. */
  kill(): void;
}
