import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { connect } from 'node:net';
import { stripVTControlCharacters } from 'node:util';
import type { Control } from './control.ts';
import { Refusal } from './refusal.ts';

export interface NetworkSettings {
  readonly mode: 'auto' | 'manual' | 'direct';
  readonly proxyUrl: string;
  readonly compatible: boolean;
}

interface SignIn {
  readonly id: string;
  readonly state: 'pending' | 'completed' | 'failed' | 'cancelled';
  readonly url?: string;
  readonly deviceCode?: string;
  readonly error?: string;
}

export type Codex = ReturnType<typeof createCodex>;

/** The user's Codex program as the connector drives it: its version, its sign-in and its way to the model service. */
export function createCodex(executable: string, systemProxy: string, control: Control) {
  const version = readVersion(executable);
  const signIns = new Map<string, { signIn: SignIn; readyAt: number }>();
  let network: NetworkSettings = { mode: 'auto', proxyUrl: '', compatible: false };
  let lastExecution: { classification: string; exitCode: number; eventCount: number } | undefined;

  const keep = (signIn: SignIn, readyAt = 0) => {
    signIns.set(signIn.id, { signIn, readyAt });
    return signIn;
  };

  const report = async (settings: NetworkSettings) => ({ settings, runtime: { version: await version }, lastExecution });

  return {
    version,

    signInStatus: () => (control.codexMode ? { authenticated: true, mode: control.codexMode } : { authenticated: false }),

    /** A credential is judged at once; the browser and the device code wait for the user. The credential itself is not kept. */
    startSignIn(method: string, credential: string): SignIn {
      const id = randomUUID();
      if (method === 'api_key' || method === 'access_token') {
        if (credential.length < 8) return keep({ id, state: 'failed', error: '凭据无效，请核对后重试。' });
        control.codexMode = method;
        return keep({ id, state: 'completed' });
      }
      const device = method === 'device' && { url: 'https://auth.openai.com/codex/device', deviceCode: 'TLVR-2048' };
      return keep({ id, state: 'pending', ...device }, Date.now() + 5 * control.stepMs);
    },

    pollSignIn(id: string): SignIn {
      const known = signIns.get(id);
      if (!known) throw new Refusal(404, 'SIGN_IN_UNKNOWN', '登录已失效，请重新开始。');
      if (known.signIn.state !== 'pending' || Date.now() < known.readyAt) return known.signIn;
      control.codexMode = 'chatgpt';
      return keep({ id, state: 'completed' });
    },

    cancelSignIn: (id: string): SignIn => keep({ id, state: 'cancelled' }),

    requireSignIn(declared: string) {
      const mode = control.codexMode;
      const fits = declared === 'api_key' ? mode === 'api_key' : declared === 'chatgpt' ? mode !== 'api_key' : true;
      if (mode && fits) return;
      throw new Refusal(401, 'AUTH_REQUIRED', '请先在本机 Codex 登录 ChatGPT 或填写 API Key。', { authMode: declared || 'chatgpt' });
    },

    /** One execution of Codex. It fails where the real one would: signed out, its proxy gone, or as a test wants it. */
    async execute(declared: string) {
      this.requireSignIn(declared);
      const { proxy } = routeOf(network, systemProxy);
      const failure = control.nextFailure || (proxy && !(await answers(proxy)) ? 'CODEX_PROXY_ERROR' : '');
      control.nextFailure = '';
      lastExecution = failure ? { classification: failure, exitCode: 1, eventCount: 0 } : undefined;
      if (failure) throw new Refusal(502, failure, '本机 Codex 执行未完成，请检查网络与代理设置。');
    },

    networkReport: () => report(network),

    async checkNetwork(settings: NetworkSettings) {
      const { source, proxy } = routeOf(settings, systemProxy);
      const reachable = !proxy || (await answers(proxy));
      const checks = [{ name: '模型服务', reachable, detail: reachable ? '服务有响应' : '代理没有响应' }];
      return { ...(await report(settings)), source, proxy, checks };
    },

    saveNetwork(settings: NetworkSettings) {
      network = settings;
      return report(network);
    },
  };
}

/** The last line that the program prints: warnings may stand before it. The window waits for this, so a slow answer is none. */
const readVersion = (executable: string) =>
  new Promise<string>((resolve) => {
    if (!executable) return resolve('');
    execFile(executable, ['--version'], { timeout: 3000 }, (error, output) =>
      resolve((!error && stripVTControlCharacters(output).trim().split('\n').at(-1)) || ''),
    );
  });

function routeOf({ mode, proxyUrl }: NetworkSettings, systemProxy: string): { source: string; proxy?: string } {
  if (mode === 'manual') return { source: '指定代理', proxy: proxyUrl };
  // The system names its choices in the form of a proxy script: "PROXY host:port; DIRECT".
  const [, kind, address] = /^(PROXY|HTTPS|SOCKS\d?) ([^\s;]+)/.exec(systemProxy) ?? [];
  if (mode === 'direct' || !kind) return { source: '直接连接' };
  return { source: '系统代理', proxy: `${kind.startsWith('SOCKS') ? 'socks5' : 'http'}://${address}` };
}

const answers = (proxy: string) =>
  new Promise<boolean>((resolve) => {
    if (!URL.canParse(proxy)) return resolve(false);
    const { hostname, port } = new URL(proxy);
    const socket = connect({ host: hostname, port: Number(port || 80), timeout: 2000 });
    const settle = (reached: boolean) => {
      socket.destroy();
      resolve(reached);
    };
    socket.once('connect', () => settle(true));
    socket.once('error', () => settle(false));
    socket.once('timeout', () => settle(false));
  });
