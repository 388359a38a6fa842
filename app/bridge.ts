/** All that the window app and the desktop host say to each other. The window app takes only the types from here. */

/** How a window host carries the calls and messages. Listeners get the message alone, never the event around it. */
export interface BridgeTransport {
  call<Channel extends keyof HostCalls>(
    channel: Channel,
    ...argument: Parameters<HostCalls[Channel]>
  ): Promise<ReturnType<HostCalls[Channel]>>;
  listen<Channel extends keyof HostMessages>(channel: Channel, listener: (message: HostMessages[Channel]) => void): () => void;
}

/** Runs in the page's process, where nothing else of this module may be there. */
export function createDesktopBridge({ call, listen }: BridgeTransport, ownTitleBar: boolean): DesktopBridge {
  const control = async (action: WindowAction) => {
    await call('telvaro:window-control', action);
  };
  const windowControls: WindowControls = {
    getMaximized: async () => (await call('telvaro:window-control', 'state')) === true,
    minimize: () => control('minimize'),
    maximizeOrRestore: () => control('maximize-or-restore'),
    close: () => control('close'),
    onMaximizedChange: (callback) => listen('telvaro:window-state', callback),
  };
  return {
    ensureConnector: () => call('telvaro:ensure-connector'),
    chooseCodex: () => call('telvaro:choose-codex'),
    getConnectorInfo: () => call('telvaro:connector-info'),
    setThemeMode: (dark) => call('telvaro:theme-mode', Boolean(dark)),
    setInCall: (isInCall) => call('telvaro:in-call', isInCall),
    dropRequest: (requestId) => call('telvaro:drop-request', requestId),
    onConnectorStatus: (callback) => listen('telvaro:connector-status', callback),
    onWindowHidden: (callback) => listen('telvaro:window-hidden', callback),
    onOpenPage: (callback) => listen('telvaro:open-page', callback),
    ...(ownTitleBar && { windowControls }),
  };
}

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

/** What the page may call, by channel. */
export interface HostCalls {
  'telvaro:ensure-connector'(): ConnectorStartResult;
  'telvaro:choose-codex'(): ConnectorStartResult;
  'telvaro:connector-info'(): ConnectorInfo;
  'telvaro:theme-mode'(dark: boolean): void;
  'telvaro:in-call'(isInCall: boolean): void;
  'telvaro:drop-request'(requestId: string): void;
  'telvaro:window-control'(action: WindowAction): boolean | undefined;
}

/** What the host tells the page, by channel. */
export interface HostMessages {
  'telvaro:connector-status': ConnectorStatus;
  'telvaro:window-state': boolean;
  'telvaro:window-hidden': true;
  'telvaro:open-page': string;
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
  /** A quit waits until the page has left its call. */
  setInCall(isInCall: boolean): Promise<void>;
  /** The page no longer waits for what it has asked the service under this id. */
  dropRequest(requestId: string): Promise<void>;
  onConnectorStatus(callback: (status: ConnectorStatus) => void): () => void;
  /** The user has closed the window, whose page runs on unseen. */
  onWindowHidden(callback: () => void): () => void;
  /** A link from outside the window leads to this path. */
  onOpenPage(callback: (path: string) => void): () => void;
  /** Only where the window app draws the title bar itself. */
  readonly windowControls?: WindowControls;
}

declare global {
  interface Window {
    readonly telvaroDesktop?: DesktopBridge;
  }
}
