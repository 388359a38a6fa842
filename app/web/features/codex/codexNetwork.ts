import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import {
  type CodexNetworkReport,
  type CodexNetworkSettings,
  callConnectorNetwork,
  DEFAULT_NETWORK_SETTINGS,
} from '#web/shared/connector/codexAccess.ts';
import { desktopClientVersion } from '#web/shared/desktop/clientDownload.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';
import { copyText } from '#web/shared/ui/copyText.ts';
import { hideProxyLogin, restoreProxyLogin } from './hideProxyLogin.ts';

export interface CodexNetworkState {
  readonly settings: CodexNetworkSettings;
  readonly report: CodexNetworkReport | undefined;
  /** Whether the report tells of the chosen way. */
  readonly isChecked: boolean;
  readonly busy: boolean;
  readonly notice: string;
  readonly error: string;
}

/** Looks into how Codex reaches its model service, and changes it. */
export function createCodexNetwork(onSaved: () => void) {
  const { run, update, set, ...frame } = createControllerFrame<CodexNetworkState>({
    initial: { settings: DEFAULT_NETWORK_SETTINGS, report: undefined, isChecked: false, busy: true, notice: '', error: '' },
    isCurrent: captureSession(),
  });

  /** The address as the connector holds it, while the form shows it without its login. */
  let proxyUrl = '';
  const typedSettings = () => {
    const { settings } = frame.getState();
    return { ...settings, proxyUrl: restoreProxyLogin(settings.proxyUrl, proxyUrl) };
  };

  const work = (fallback: string, step: (signal: AbortSignal, alive: () => boolean) => Promise<void>) =>
    run(async (signal, alive) => {
      set({ busy: true, notice: '', error: '' });
      try {
        await step(signal, alive);
      } catch (failure) {
        if (alive()) set({ error: failureText(failure, fallback) });
      }
      if (alive()) set({ busy: false });
    });

  /** Until it has been read or filled in, the form says nothing of the user's settings, and must not take their place. */
  const readSettings = async (signal: AbortSignal, alive: () => boolean) => {
    if (frame.getState().settings !== DEFAULT_NETWORK_SETTINGS) return;
    const current = await callConnectorNetwork('get', undefined, signal);
    if (!alive()) return;
    proxyUrl = current.settings.proxyUrl;
    const report = withoutLogins(current);
    set({ report, settings: report.settings });
  };

  return {
    ...frame,
    check: () =>
      work('网络检测失败，请重试。', async (signal, alive) => {
        await readSettings(signal, alive);
        const report = await callConnectorNetwork('check', typedSettings(), signal);
        if (alive()) set({ report: withoutLogins(report), isChecked: true });
      }),
    save: () =>
      work('网络设置未完成，请重试。', async (signal, alive) => {
        await readSettings(signal, alive);
        const settings = typedSettings();
        if (settings.mode === 'manual' && !settings.proxyUrl.trim()) throw new Error('请填写本机代理地址。');
        await callConnectorNetwork('save', settings, signal);
        if (alive()) onSaved();
      }),
    setMode: (mode: CodexNetworkSettings['mode']) =>
      update((state) => ({ ...state, settings: { ...state.settings, mode }, isChecked: false })),
    setProxyUrl: (typed: string) => update((state) => ({ ...state, settings: { ...state.settings, proxyUrl: typed }, isChecked: false })),
    async copyReport() {
      const copy = JSON.stringify({ clientVersion: desktopClientVersion, ...frame.getState().report }, null, 2);
      if (await copyText(copy)) set({ notice: '检测结果已复制，不含登录凭据。', error: '' });
      else set({ notice: '', error: '暂时无法复制，可以截图保留检测结果。' });
    },
  };
}

/** In all its texts, since a warning may name the address too. */
const withoutLogins = (report: CodexNetworkReport): CodexNetworkReport =>
  JSON.parse(JSON.stringify(report, (_name, value) => (typeof value === 'string' ? hideProxyLogin(value) : value)));
