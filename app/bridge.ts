/** All that the window app and the desktop host say to each other. The window app takes only the types from here. */

export type ConnectorState = 'idle' | 'starting' | 'running' | 'outdated' | 'not-found' | 'error' | 'timeout' | 'stopped' | 'exited';

export interface ConnectorStatus {
  readonly running: boolean;
  readonly state: ConnectorState;
  readonly port: number;
  readonly deviceId: string;
  readonly machineName: string;
}

/** A refusal or failure, with a message for users. */
export interface ConnectorFailure {
  readonly ok: false;
  readonly error: string;
}

/** Where the connector can be reached. All is absent when there is no Codex program to start it with. */
export interface ConnectorAccess {
  readonly baseUrl?: string;
  readonly port?: number;
  readonly deviceId?: string;
  readonly machineName?: string;
  readonly authToken?: string;
}

export interface ConnectorDetails {
  readonly baseUrl: string;
  readonly port: number;
  readonly running: boolean;
  readonly deviceId: string;
  readonly machineName: string;
  /** Only while the connector is the host's own child. */
  readonly authToken?: string;
}

export type ConnectorStartResult = ({ readonly ok: true } & ConnectorAccess) | ConnectorFailure;
export type ConnectorInfo = ({ readonly ok: true } & ConnectorDetails) | ConnectorFailure;

export type WindowAction = 'state' | 'minimize' | 'maximize-or-restore' | 'close';

/** Calls of the page, each with its argument and its answer. */
export interface HostCalls {
  'telvaro:ensure-connector': [argument: undefined, answer: ConnectorStartResult];
  'telvaro:choose-codex': [argument: undefined, answer: ConnectorStartResult];
  'telvaro:connector-info': [argument: undefined, answer: ConnectorInfo];
  'telvaro:theme-mode': [dark: boolean, answer: undefined];
  'telvaro:window-control': [action: WindowAction, maximized: boolean | undefined];
}

/** Messages of the host to the page. */
export interface HostMessages {
  'telvaro:connector-status': ConnectorStatus;
  'telvaro:window-state': boolean;
}

export interface WindowControls {
  getMaximized(): Promise<boolean>;
  minimize(): Promise<void>;
  maximizeOrRestore(): Promise<void>;
  close(): Promise<void>;
  onMaximizedChange(callback: (maximized: boolean) => void): () => void;
}

/** The object `window.telvaroDesktop`. No operation takes a path, an address or a command. */
export interface DesktopBridge {
  ensureConnector(): Promise<ConnectorStartResult>;
  chooseCodex(): Promise<ConnectorStartResult>;
  getConnectorInfo(): Promise<ConnectorInfo>;
  setThemeMode(dark: boolean): Promise<void>;
  onConnectorStatus(callback: (status: ConnectorStatus) => void): () => void;
  /** Only where the window app draws the title bar itself. */
  readonly windowControls?: WindowControls;
}

declare global {
  interface Window {
    readonly telvaroDesktop?: DesktopBridge;
  }
}
