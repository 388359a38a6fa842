import type { IncomingMessage } from 'node:http';
import type { WebSocket } from 'ws';
import type { Clock } from './clock.ts';
import type { Sessions } from './sessions.ts';
import type { Traffic } from './traffic.ts';

export const realtimePath = '/app-api/vizid/app/im/realtime';
export const realtimeProtocol = 'vizid-im-v1';

const heartbeatSeconds = 25;
const refusedToken = 1008;

export type Realtime = ReturnType<typeof createRealtime>;

/** The open sockets. They carry hints only: a frame says that something changed, and the client reads it again. */
export function createRealtime(sessions: Sessions, traffic: Traffic, clock: Clock) {
  const connections = new Map<WebSocket, bigint>();
  const socketsOf = (userId: bigint) =>
    [...connections].filter(([socket, owner]) => owner === userId && socket.readyState === socket.OPEN).map(([socket]) => socket);

  function send(userId: bigint, frame: object) {
    for (const socket of socketsOf(userId)) socket.send(frameText(frame));
  }

  return {
    async connect(socket: WebSocket, request: IncomingMessage) {
      const offered = request.headers['sec-websocket-protocol']?.split(/\s*,\s*/) ?? [];
      const after = (prefix: string) => offered.find((protocol) => protocol.startsWith(prefix))?.slice(prefix.length);

      const user = sessions.userOf(after('vizid-im-auth.') ?? '');
      const { lose, code } = await traffic.meet({ method: 'GET', path: realtimePath, query: {}, headers: {}, body: {}, userId: user?.id });
      // A code below 1000 is an answer to a request: a socket that it strikes just breaks.
      if (lose || (code ?? 1000) < 1000) return socket.terminate();
      if (code) return socket.close(code);
      if (!user || !after('vizid-im-device.')) return socket.close(refusedToken, 'unauthorized');

      connections.set(socket, user.id);
      socket.on('close', () => connections.delete(socket));
      socket.on('message', () => socket.send(frameText({ type: 'pong' })));
      socket.send(frameText({ type: 'ready', heartbeatSeconds }));
    },

    /** Tells all windows of a user that something changed. */
    publish: (userId: bigint, frame: object) => send(userId, { ...frame, serverTime: clock.now() }),
    send,
    socketsOf,
  };
}

/** Frames carry ids as text: their readers refuse a number that is not exact. */
const frameText = (frame: object) => JSON.stringify(frame, (_name, value) => (typeof value === 'bigint' ? String(value) : value));
