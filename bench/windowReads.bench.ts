/** How long the Linux window waits for a read when the service is far away. */
import { once } from 'node:events';
import { createServer as createHttpServer } from 'node:http';
import { connect as connectPage } from 'node:http2';
import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import { openServiceFront } from '#app/chromium/service-front.ts';
import { report } from './report.ts';

const roundTripMs = 400;
const rounds = 10;

const portOf = async (server: Server) => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return (server.address() as AddressInfo).port;
};

const service = createHttpServer((_request, answer) => answer.end('{"code":0}'));
const servicePort = await portOf(service);

/** Half of the time passes on each way, and all of it before a new connection carries anything. */
const farAway = createServer((near) => {
  const far = connect(servicePort, '127.0.0.1');
  const pass = (from: Socket, to: Socket, openedMs: number) => {
    const openAt = performance.now() + openedMs;
    from.on('data', (bytes) => setTimeout(() => to.write(bytes), Math.max(0, openAt - performance.now()) + roundTripMs / 2));
    from.on('close', () => to.destroy());
  };
  pass(near, far, roundTripMs);
  pass(far, near, 0);
});
const url = new URL(`http://127.0.0.1:${await portOf(farAway)}`);

const front = await openServiceFront({ origin: 'https://app.telvaro.example', service: url, answer: async () => 'network' });
const page = connectPage(`https://127.0.0.1:${front.port}`, { rejectUnauthorized: false });

async function read(): Promise<number> {
  const start = performance.now();
  const answer = page.request({ ':path': '/app-api/read' });
  await answer.toArray();
  return performance.now() - start;
}

await read();
let shortest = Number.POSITIVE_INFINITY;
for (let round = 0; round < rounds; round += 1) shortest = Math.min(shortest, await read());
report(`A read of the Linux window, ${roundTripMs} ms away from the service`, shortest, 420, 'ms');
// The front stands as long as its process.
process.exit();
