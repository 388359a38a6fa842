import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { getRequestListener } from '@hono/node-server';
import { WebSocketServer } from 'ws';
import { createCore } from './core.ts';
import type { Core, CoreControl, Family } from './family.ts';
import { createApp } from './http.ts';
import { realtimePath, realtimeProtocol } from './realtime.ts';
import type { User } from './users.ts';

export interface ServiceOptions {
  /** A free one when not given. */
  readonly port?: number;
  /** The folder of the built window app. */
  readonly webFiles?: string;
  /** HTML that stands beside the window app on each of its pages. */
  readonly pageNote?: string;
  /** Lets people and machines outside act by themselves. */
  readonly demo?: boolean;
}

type Families = Readonly<Record<string, (core: Core) => Family>>;

export interface Service<Opened extends Families> {
  readonly url: string;
  readonly port: number;
  /** What tests make happen: the core's calls, and each family's under its name. */
  readonly control: CoreControl & PartsOf<Opened, 'control'>;
  /** What the service holds, by family. */
  readonly state: PartsOf<Opened, 'state'>;
  close(): Promise<void>;
}

type PartsOf<Opened extends Families, Part extends 'control' | 'state'> = {
  readonly [Name in keyof Opened]: ReturnType<Opened[Name]>[Part];
};

/** Serves these families on this machine alone. */
export async function openService<Opened extends Families>(
  users: readonly User[],
  families: Opened,
  { port = 0, demo = false, ...files }: ServiceOptions = {},
): Promise<Service<Opened>> {
  const { core, traffic, realtime } = createCore(users, demo);
  const opened = Object.entries(families).map(([name, open]) => [name, core.family(open)] as const);
  const partsOf = <Part extends 'control' | 'state'>(part: Part) =>
    Object.fromEntries(opened.map(([name, family]) => [name, family[part]])) as PartsOf<Opened, Part>;

  const app = createApp(
    core,
    traffic,
    opened.map(([, family]) => family.endpoints),
    files,
  );
  const server = createServer(getRequestListener(app.fetch, { overrideGlobalObjects: false }));
  // A browser silently sends a request again when a kept connection breaks, and a lost answer would never show.
  server.maxRequestsPerSocket = 1;
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');

  const sockets = new WebSocketServer({ server, path: realtimePath, handleProtocols: () => realtimeProtocol });
  sockets.on('connection', realtime.connect);

  const address = server.address() as AddressInfo;
  return {
    url: `http://127.0.0.1:${address.port}`,
    port: address.port,
    control: { ...core.control, ...partsOf('control') },
    state: partsOf('state'),
    async close() {
      core.clock.stop();
      for (const [, { stop }] of opened) stop?.();
      for (const socket of sockets.clients) socket.terminate();
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}
