import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** How Codex reaches its model service. */
export interface NetworkSettings {
  readonly mode: 'auto' | 'manual' | 'direct';
  readonly proxyUrl: string;
  readonly compatible: boolean;
}

export const readNetworkSettings = ({ mode, proxyUrl, compatible }: Record<string, unknown>): NetworkSettings => ({
  mode: mode === 'manual' || mode === 'direct' ? mode : 'auto',
  proxyUrl: typeof proxyUrl === 'string' ? withScheme(proxyUrl.trim()) : '',
  compatible: compatible === true,
});

/** Proxy programs often name their address without the scheme. */
const withScheme = (address: string) => (address === '' || address.includes('://') ? address : `http://${address}`);

/**
 * The user's choice, kept in a file for the connector's next start. If there is no file, or it cannot be written, the choice ends with the
 * connector.
 */
export const networkFile = (file: string) => ({
  read(): NetworkSettings {
    try {
      return readNetworkSettings(JSON.parse(readFileSync(file, 'utf8')));
    } catch {
      return readNetworkSettings({});
    }
  },
  write(settings: NetworkSettings): void {
    // Others may read the disk: a proxy's user name and password are asked for again.
    const proxyUrl = settings.proxyUrl.replace(/(?<=:\/\/).*@/, '');
    try {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, JSON.stringify({ ...settings, proxyUrl }));
    } catch {
      // It holds until the connector ends.
    }
  },
});
