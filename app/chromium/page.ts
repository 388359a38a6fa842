/** What the window does with its page, over the DevTools protocol. */
import type { WindowEvents } from '#app/window-host.ts';
import type { DevTools, DevToolsEvents } from './devtools.ts';

/** Attaches to all pages there will be, and gives the one that the browser opens with. */
export async function firstPage(browser: DevTools): Promise<DevToolsEvents['Target.attachedToTarget']> {
  const attached = new Promise<DevToolsEvents['Target.attachedToTarget']>((resolve) => browser.on('Target.attachedToTarget', resolve));
  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: [{ type: 'page' }],
  });
  return attached;
}

/** Settles with the page's next load. */
export function nextLoad(page: DevTools): Promise<void> {
  return new Promise((loaded) => {
    const stop = page.on('Page.loadEventFired', () => {
      stop();
      loaded();
    });
  });
}

export async function navigate(page: DevTools, url: string): Promise<void> {
  const loaded = nextLoad(page);
  const { errorText } = await page.send('Page.navigate', { url });
  // An aborted load has been replaced by another, whose end counts.
  if (errorText && errorText !== 'net::ERR_ABORTED') throw new Error(`${url}: ${errorText}`);
  await loaded;
}

export async function evaluate(page: DevTools, expression: string) {
  const { result, exceptionDetails } = await page.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}

/** Shows the browser's own file dialog and gives the path, which a page would not get. */
export async function chooseFile(page: DevTools, extensions: readonly string[]): Promise<string | undefined> {
  const accept = extensions.map((extension) => `.${extension}`).join();
  const { result } = await page.send('Runtime.evaluate', {
    expression: `new Promise((choose) => {
      const input = Object.assign(document.createElement('input'), { type: 'file', accept: '${accept}' });
      input.addEventListener('change', () => choose(input.files[0]));
      input.addEventListener('cancel', () => choose());
      input.click();
    })`,
    awaitPromise: true,
    userGesture: true,
  });
  return result.objectId && (await page.send('DOM.getFileInfo', { objectId: result.objectId })).path;
}

/** Shows before the page has drawn itself. */
export function paintBackground(page: DevTools, color: string) {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16));
  return page.send('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } });
}

/** Keeps the page on its addresses, redirects included, and closes every other window of the browser. */
export async function guardAddresses(browser: DevTools, page: DevTools, mainFrame: string, events: WindowEvents): Promise<void> {
  page.on('Fetch.requestPaused', ({ requestId, frameId, request, responseStatusCode, responseHeaders = [] }) => {
    const target = responseStatusCode ? redirectTarget(request.url, responseStatusCode, responseHeaders) : request.url;
    const refused = frameId === mainFrame && target !== undefined && !events.navigate(target);
    const answered = refused
      ? page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : page.send('Fetch.continueRequest', { requestId });
    answered.catch(() => {});
  });
  page.on('Page.windowOpen', ({ url }) => events.newWindow(url));
  // Unseen behind the client, a second window would keep it alive after its end.
  browser.on('Target.attachedToTarget', ({ targetInfo: { targetId } }) => {
    if (targetId !== mainFrame) browser.send('Target.closeTarget', { targetId }).catch(() => {});
  });
  // A redirect is refused with the answer that wants it: one to another program's address never becomes a request.
  const requestStages = ['Request', 'Response'] as const;
  await page.send('Fetch.enable', { patterns: requestStages.map((requestStage) => ({ resourceType: 'Document', requestStage })) });
}

function redirectTarget(address: string, status: number, headers: readonly { name: string; value: string }[]): string | undefined {
  const location = headers.find(({ name }) => name.toLowerCase() === 'location')?.value;
  return Math.trunc(status / 100) === 3 && location && URL.canParse(location, address) ? new URL(location, address).href : undefined;
}

export async function reportErrors(page: DevTools, report: (message: string) => void): Promise<void> {
  page.on('Runtime.consoleAPICalled', ({ type, args }) => {
    if (type === 'error') report(args.map(({ value, description }) => value ?? description).join(' '));
  });
  page.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception } }) => report(exception?.description ?? text));
  page.on('Log.entryAdded', ({ entry: { level, text } }) => {
    if (level === 'error') report(text);
  });
  await page.send('Log.enable');
}

/** The host's names of permissions, and those that Chromium knows them by. */
const permissionNames: Readonly<Record<string, readonly string[]>> = {
  media: ['microphone', 'camera'],
  notifications: ['notifications'],
  'clipboard-sanitized-write': ['clipboard-write'],
  'loopback-network': ['loopback-network'],
  'local-network-access': ['local-network-access', 'local-network'],
  'clipboard-read': ['clipboard-read'],
  geolocation: ['geolocation'],
  midi: ['midi'],
  'idle-detection': ['idle-detection'],
  'local-fonts': ['local-fonts'],
  'window-management': ['window-management'],
};

/** Chromium wants to know beforehand what it may grant. */
export async function setPermissions(browser: DevTools, origin: string, isPermitted: (permission: string) => boolean): Promise<void> {
  await Promise.all(
    Object.entries(permissionNames).flatMap(([permission, names]) =>
      names.map((name) =>
        browser.send('Browser.setPermission', { origin, permission: { name }, setting: isPermitted(permission) ? 'granted' : 'denied' }),
      ),
    ),
  );
}
