/** The desktop host's platform on Linux: Debian's Chromium, for development and for tests of the whole client. */
import { spawn, spawnSync } from 'node:child_process';
import { join } from 'node:path';
import type { CallSender, HostEvents, PermissionRequest, WindowHost } from '#app/window-host.ts';
import { startBrowser } from './browser.ts';
import { claimInstance } from './instance-lock.ts';
import type { PageAnswer, PageCall } from './page-script.ts';
import { type FrontSettings, openServiceFront } from './service-front.ts';
import { createStarterTray } from './tray.ts';
import { type ChromiumWindow, createWindow } from './window.ts';

export interface ChromiumSettings extends Pick<WindowHost, 'system' | 'packaged' | 'version' | 'commandLine' | 'folders' | 'userData'> {
  readonly executable: string;
  readonly browserArguments: readonly string[];
  /** Where the service really is, when it isn't under its own name. */
  readonly service?: URL;
  /** The program that started the host stands in for the tray. */
  readonly starterTray: boolean;
}

export function createChromiumHost(settings: ChromiumSettings): WindowHost {
  const handlers = new Map<string, (sender: CallSender, content: string) => unknown>();
  let isPermitted = (_request: PermissionRequest) => false;
  let served: Pick<FrontSettings, 'origin' | 'answer'> | undefined;
  let window: ChromiumWindow | undefined;
  let events: HostEvents | undefined;
  let quitting = false;

  async function quit(): Promise<void> {
    if (quitting) return;
    quitting = true;
    await events?.beforeQuit();
    await end();
  }

  async function end(code = process.exitCode): Promise<void> {
    await window?.end();
    // A channel to the program that started the host would keep it alive.
    process.exit(code);
  }

  async function answerCall(sender: CallSender, { channel, content }: PageCall): Promise<PageAnswer> {
    try {
      return { answer: await handlers.get(channel)?.(sender, content) };
    } catch (error) {
      return { error: String(error) };
    }
  }

  const host: WindowHost = {
    system: settings.system,
    packaged: settings.packaged,
    version: settings.version,
    commandLine: settings.commandLine,
    folders: settings.folders,
    userData: settings.userData,

    claimInstance(hostEvents) {
      events = hostEvents;
      return claimInstance(host.userData, host.commandLine, hostEvents.secondStart);
    },
    async ready() {
      for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, quit);
      process.once('disconnect', quit);
    },
    quit: () => void quit(),
    exit: (code) => void end(code),

    removeApplicationMenu() {},
    // The desktop that the client is developed on keeps its own handlers.
    registerScheme() {},
    // Chromium's own has nothing but ASCII.
    changeUserAgent() {},
    serveOrigin(origin, answer) {
      served = { origin, answer };
    },
    // Chromium ends its requests by itself.
    dropRequest() {},
    setPermissionRule(rule) {
      isPermitted = rule;
    },
    handleCall(channel, answer) {
      handlers.set(channel, (sender, content) => answer(sender, ...JSON.parse(content)));
    },

    async resolveProxy() {
      const { HTTPS_PROXY, https_proxy = HTTPS_PROXY } = process.env;
      return https_proxy ? `PROXY ${new URL(https_proxy).host}` : 'DIRECT';
    },
    openExternal(url) {
      spawn('xdg-open', [url], { stdio: 'ignore' }).on('error', () => {});
    },
    showWarning(title, message) {
      window?.evaluate(`alert(${JSON.stringify(`${title}\n\n${message}`)})`).catch(() => {});
    },
    showError(title, message) {
      console.error(`${title}: ${message}`);
      process.exitCode = 1;
    },
    chooseFile: async ({ filter }) => window?.chooseFile(filter?.extensions ?? []),
    workArea(bounds) {
      const { stdout } = spawnSync('xprop', ['-root', '_NET_WORKAREA'], { encoding: 'utf8' });
      const [x, y, width, height] = (stdout?.match(/\d+/g) ?? []).map(Number);
      return x === undefined || y === undefined || !width || !height ? bounds : { x, y, width, height };
    },

    createTray: (options) => (settings.starterTray ? createStarterTray(options) : undefined),
    openWindow(options, windowEvents) {
      let letPagesIn = () => {};
      const pagesMayCome = new Promise<void>((resolve) => {
        letPagesIn = resolve;
      });
      const opened = createWindow(options, windowEvents, {
        async startBrowser(url) {
          const profile = join(host.userData, 'profile');
          if (!served) return startBrowser({ ...settings, profile }, url, options);
          const { origin, answer } = served;
          const front = await openServiceFront({
            origin,
            service: settings.service ?? new URL(origin),
            answer: (request) => pagesMayCome.then(() => answer(request)),
          });
          return startBrowser({ ...settings, profile, front }, url, options);
        },
        letPagesIn() {
          letPagesIn();
          return served !== undefined;
        },
        answerCall,
        isPermitted: (request) => isPermitted(request),
        closed: quit,
      });
      window = opened;
      return opened;
    },
  };

  return host;
}
