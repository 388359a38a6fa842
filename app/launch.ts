/** What the command line and the environment say about this start of the host. */
import { resolve } from 'node:path';
import { protocolRouteFromArgv } from './deepLinks.ts';
import { ORIGIN, parseUrl } from './serviceOrigin.ts';

export type Launch = Readonly<ReturnType<typeof readLaunch>>;
export type SelfCheck = NonNullable<Launch['selfCheck']>;

export function readLaunch(commandLine: readonly string[], packaged: boolean, environment: NodeJS.ProcessEnv) {
  const has = (name: string) => commandLine.includes(`--${name}`);
  const selfCheck = (['smoke-altcha', 'smoke-media', 'smoke-test'] as const).find(has);
  const inspect = has('inspect-media');
  const devOrigin = packaged ? undefined : readDevOrigin(environment.TELVARO_DEV_URL);
  return {
    /** A check that runs by itself in a window that is never shown, and ends the host with its verdict. */
    selfCheck,
    /** The market page for a look: no tray, and the window doesn't take the focus. */
    inspect,
    /** Replaces the user-data folder, so that a check leaves the user's own alone. */
    userData: (selfCheck || inspect) && environment.TELVARO_SMOKE_DIR ? resolve(environment.TELVARO_SMOKE_DIR) : undefined,
    origin: devOrigin ?? ORIGIN,
    /** The pages come from a developer's server instead of the shipped files. */
    fromDevServer: devOrigin !== undefined,
    skipConnector: devOrigin !== undefined && environment.TELVARO_DEV_SKIP_CONNECTOR === '1',
    path: has('smoke-media') || inspect ? '/capabilities' : (protocolRouteFromArgv(commandLine) ?? '/messages'),
  };
}

function readDevOrigin(address = ''): string | undefined {
  const url = parseUrl(address);
  return url?.protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(url.hostname) ? url.origin : undefined;
}
