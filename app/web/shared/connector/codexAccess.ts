import { asRecord, pickNumber, pickText, type Row, recordOrEmpty, rowsOf, textsOf } from '#web/shared/api/answerReaders.ts';
import { acceptedRecord, connectorRequest } from './connectorRequest.ts';

/** How the Codex program on this computer is signed in, and how it reaches its model service. */

export type CodexSignInMethod = 'browser' | 'device' | 'access_token' | 'api_key';

export type SignInAttempt = Awaited<ReturnType<typeof callCodexAuth>>;

export const getCodexAuthStatus = async (signal: AbortSignal) => {
  const row = await askAuth('status', {}, signal);
  return { authenticated: row.authenticated === true, mode: pickText(row, 'mode') };
};

interface AuthCalls {
  readonly start: { readonly method: CodexSignInMethod; readonly token?: string };
  readonly poll: { readonly id: string };
  readonly cancel: { readonly id: string };
}

export const callCodexAuth = async <Action extends keyof AuthCalls>(action: Action, body: AuthCalls[Action], signal?: AbortSignal) => {
  const row = await askAuth(action, body, signal);
  return {
    id: pickText(row, 'id'),
    state: attemptStates.find((state) => state === row.state) ?? 'failed',
    ...textsOf(row, 'url', 'deviceCode', 'error'),
  };
};

const attemptStates = ['pending', 'completed', 'failed', 'cancelled'] as const;

const askAuth = (action: string, body: object, signal?: AbortSignal) =>
  connectorRequest(`/auth/${action}`, { body, signal, limit: 20_000, fallback: '本机登录操作失败，请重试。' });

export const networkModes = ['auto', 'manual', 'direct'] as const;

export type CodexNetworkSettings = Readonly<ReturnType<typeof readNetworkSettings>>;

export const DEFAULT_NETWORK_SETTINGS = readNetworkSettings({});

export type CodexNetworkReport = Readonly<ReturnType<typeof readNetworkReport>>;

export const callConnectorNetwork = async (
  action: 'get' | 'check' | 'save',
  settings: CodexNetworkSettings | undefined,
  signal: AbortSignal,
): Promise<CodexNetworkReport> => {
  const fallback = '本机网络检测失败，请重新检测。';
  const row = await connectorRequest(`/network/${action}`, {
    body: settings ?? {},
    signal,
    limit: 25_000,
    fallback,
    answer: (response) => {
      if (response.status === 404) throw new Error('当前连接器不支持网络设置，请安装新版Telvaro客户端。');
      return acceptedRecord(fallback)(response);
    },
  });
  return readNetworkReport(row);
};

const readNetworkReport = (row: Row) => ({
  settings: readNetworkSettings(recordOrEmpty(row.settings)),
  runtime: { version: pickText(recordOrEmpty(row.runtime), 'version') },
  lastExecution: readExecution(asRecord(row.lastExecution)),
  /** These fields and `checks` are only filled after a check. */
  ...textsOf(row, 'source', 'proxy', 'warning'),
  checks: rowsOf(row.checks).map((check) => ({
    name: pickText(check, 'name'),
    reachable: check.reachable === true,
    detail: pickText(check, 'detail'),
  })),
});

function readNetworkSettings(row: Row) {
  return {
    mode: networkModes.find((mode) => mode === row.mode) ?? 'auto',
    proxyUrl: pickText(row, 'proxyUrl'),
    compatible: row.compatible === true,
  };
}

const readExecution = (row: Row | undefined) =>
  row && {
    classification: pickText(row, 'classification'),
    exitCode: pickNumber(row, 'exitCode'),
    eventCount: pickNumber(row, 'eventCount') ?? 0,
  };
