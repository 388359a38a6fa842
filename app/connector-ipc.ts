/** Who may call the host, and what it answers. */
import type { ConnectorAccess, ConnectorDetails, ConnectorFailure, ConnectorInfo, ConnectorStartResult, WindowAction } from './bridge.ts';
import type { ConnectorSupervisor } from './connector-supervisor.ts';
import { originOf } from './serviceOrigin.ts';
import type { CallSender, HostWindow, WindowHost } from './window-host.ts';

const refusal: ConnectorFailure = { ok: false, error: '请在Telvaro客户端主窗口中连接智能体。' };
const startFailure = '内置连接器启动失败，请在“我的智能体”中重新检测。';
const infoFailure = '无法读取连接器状态';

export interface HostCallTargets {
  readonly origin: string;
  readonly connector: ConnectorSupervisor;
  window(): HostWindow | undefined;
  setDark(dark: boolean): void;
  setInCall(isInCall: boolean): void;
}

export function answerHostCalls(host: WindowHost, { origin, connector, window, setDark, setInCall }: HostCallTargets): void {
  host.handleCall('telvaro:ensure-connector', (sender) =>
    ensureConnectorForSender(sender, window(), () => connector.ensure({ interactive: true }), origin),
  );
  host.handleCall('telvaro:choose-codex', (sender) => ensureConnectorForSender(sender, window(), () => connector.choose(), origin));
  host.handleCall('telvaro:connector-info', (sender) => connectorInfoForSender(sender, window(), () => connector.info(), origin));
  host.handleCall('telvaro:theme-mode', (sender, dark) => {
    if (isMainWindowSender(sender, window(), origin)) setDark(dark);
  });
  host.handleCall('telvaro:in-call', (sender, isInCall) => {
    if (isMainWindowSender(sender, window(), origin)) setInCall(isInCall);
  });
  host.handleCall('telvaro:drop-request', (sender, requestId) => {
    // A page that is left tells it on its way out, when its address may be gone.
    if (sender.window) host.dropRequest(requestId);
  });
  if (host.system !== 'windows') return;
  host.handleCall('telvaro:window-control', (sender, action) => {
    const own = window();
    return own && isMainWindowSender(sender, own, origin) ? controlWindow(own, action) : undefined;
  });
}

export function isMainWindowSender(sender: CallSender, window: HostWindow | undefined, origin: string): boolean {
  return window !== undefined && sender.window === window && sender.isMainFrame && originOf(sender.url) === origin;
}

export async function ensureConnectorForSender(
  sender: CallSender,
  window: HostWindow | undefined,
  start: () => Promise<ConnectorAccess | undefined>,
  origin: string,
): Promise<ConnectorStartResult> {
  if (!isMainWindowSender(sender, window, origin)) return refusal;
  try {
    const { baseUrl, port, deviceId, machineName, authToken } = (await start()) ?? {};
    const known = Object.entries({ baseUrl, port, deviceId, machineName, authToken }).filter(([, value]) => value);
    return { ok: true, ...Object.fromEntries(known) };
  } catch (error) {
    return { ok: false, error: messageOf(error) || startFailure };
  }
}

export async function connectorInfoForSender(
  sender: CallSender,
  window: HostWindow | undefined,
  read: () => Promise<ConnectorDetails>,
  origin: string,
): Promise<ConnectorInfo> {
  if (!isMainWindowSender(sender, window, origin)) return refusal;
  try {
    return { ok: true, ...(await read()) };
  } catch (error) {
    return { ok: false, error: messageOf(error) || infoFailure };
  }
}

function controlWindow(window: HostWindow, action: WindowAction): boolean | undefined {
  switch (action) {
    case 'state':
      return window.isMaximized();
    case 'minimize':
      window.minimize();
      return undefined;
    case 'maximize-or-restore':
      if (window.isMaximized()) window.restore();
      else window.maximize();
      return undefined;
    case 'close':
      window.close();
      return undefined;
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : '');
