/** The page's end of the window. Its text runs in each page before the page's own scripts. */
import { createDesktopBridge } from '#app/bridge.ts';
import type { WindowOptions } from '#app/window-host.ts';
import { takeBrowserKeys } from './page-keys.ts';
import { type Ask, addContextMenu } from './page-menu.ts';

/** The function that Chromium puts into the page. Its argument, a `PageCall` as JSON, arrives at the host. */
export const callName = 'telvaroCall';
/** The function of the page that takes an answer or message of the host: the call's id or the channel, and the content as JSON. */
export const receiveName = 'telvaroReceive';

export interface PageCall {
  readonly id: string;
  readonly channel: string;
  /** What follows the channel in the call, as a list in JSON. */
  readonly content: string;
}

export interface PageAnswer {
  readonly answer?: unknown;
  readonly error?: string;
}

/** Build tools wrap functions in a helper named `__name`, which the page lacks. */
export const pageScript = ({ ownTitleBar, developerTools }: WindowOptions) => `(() => {
  const __name = (value) => value;
  const ask = (${connectPage})(${createDesktopBridge}, ${ownTitleBar}, '${callName}', '${receiveName}');
  if (!ask) return;
  (${refuseWindows})(ask);
  (${refusePrograms})(ask);
  (${addContextMenu})(ask);
  (${takeBrowserKeys})(ask, ${developerTools});
})()`;

function connectPage(createBridge: typeof createDesktopBridge, ownTitleBar: boolean, call: string, receive: string): Ask | undefined {
  const send = Reflect.get(globalThis, call);
  Reflect.deleteProperty(globalThis, call);
  if (window !== window.top) return undefined;

  const receivers = new Set<{ key: string; take: (content: string) => void }>();
  const subscribe = (key: string, take: (content: string) => void) => {
    const receiver = { key, take };
    receivers.add(receiver);
    return () => void receivers.delete(receiver);
  };
  let calls = 0;
  const ask: Ask = (channel, ...argument) =>
    new Promise((resolve, reject) => {
      calls += 1;
      const id = String(calls);
      const stop = subscribe(id, (content) => {
        stop();
        const { answer, error } = JSON.parse(content);
        if (error === undefined) resolve(answer);
        else reject(new Error(error));
      });
      send(JSON.stringify({ id, channel, content: JSON.stringify(argument) }));
    });

  const bridge = createBridge(
    { call: ask, listen: (channel, listener) => subscribe(channel, (content) => listener(JSON.parse(content))) },
    ownTitleBar,
  );
  Object.defineProperty(globalThis, 'telvaroDesktop', { value: Object.freeze(bridge), enumerable: true });
  Object.defineProperty(globalThis, receive, {
    value: (key: string, content: string) => {
      for (const receiver of receivers) if (receiver.key === key) receiver.take(content);
    },
  });
  return ask;
}

/** Refused here, a new window doesn't even flash up. */
function refuseWindows(ask: Ask): void {
  window.open = (address = '') => {
    void ask('open', new URL(address, location.href).href);
    return null;
  };
  const openLink = (event: MouseEvent) => {
    const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[href]:not([download])');
    const wantsWindow = link && (link.target === '_blank' || event.ctrlKey || event.shiftKey || event.button === 1);
    if (!wantsWindow || event.defaultPrevented) return;
    event.preventDefault();
    window.open(link.href);
  };
  window.addEventListener('click', openLink);
  window.addEventListener('auxclick', openLink);
}

/** Chromium would ask whether to open another program for such an address, and until somebody answers the page takes no click. */
function refusePrograms(ask: Ask): void {
  navigation.addEventListener('navigate', (event) => {
    const { url } = event.destination;
    if (event.downloadRequest !== null || /^(https?|blob):/.test(url)) return;
    event.preventDefault();
    void ask('open', url);
  });
}
