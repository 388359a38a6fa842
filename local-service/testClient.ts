import { WebSocket } from 'ws';
import { readJson, writeJson } from '#local-service/core/json.ts';
import type { User } from '#local-service/core/users.ts';

/** Sends a request named as the families name it: `ask('POST notification/12/read', {})`. */
export type Ask = (endpoint: string, body?: object | string, headers?: Readonly<Record<string, string>>) => Promise<Answer>;

export interface Answer {
  readonly status: number;
  readonly code: number;
  readonly msg: string;
  readonly data: unknown;
}

/** A plain client for tests of the service. */
export function clientOf(service: { readonly url: string }, accessToken?: string): Ask {
  return async (endpoint, body, headers) => {
    const [method, path] = endpoint.split(' ');
    const answer = await fetch(new URL(path ?? '', `${service.url}/app-api/vizid/app/`), {
      method,
      body: typeof body === 'string' || body instanceof FormData || !body ? body : writeJson(body),
      headers: { ...headers, ...(accessToken && { Authorization: `Bearer ${accessToken}` }) },
    });
    return { status: answer.status, ...(readJson(await answer.text()) as Omit<Answer, 'status'>) };
  };
}

interface Tokens {
  readonly accessToken: string;
  readonly refreshToken: string;
}

export async function signIn(service: { readonly url: string }, { mobile, password }: User): Promise<Ask & Tokens> {
  const { data } = await clientOf(service)('POST auth/password/login', { mobile, password });
  const tokens = data as Tokens;
  return Object.assign(clientOf(service, tokens.accessToken), tokens);
}

/** For stories in which the clock is moved on, and sessions end. */
export async function staySignedIn(service: { readonly url: string }, user: User): Promise<Ask> {
  let ask: Ask = await signIn(service, user);
  return async (...request) => {
    const answer = await ask(...request);
    if (answer.code !== 401) return answer;
    ask = await signIn(service, user);
    return ask(...request);
  };
}

/** Opens the realtime socket as a window does, and keeps what comes. */
export function listen(service: { readonly url: string }, accessToken: string) {
  const protocols = ['vizid-im-v1', `vizid-im-auth.${accessToken}`, 'vizid-im-device.test-device'];
  const socket = new WebSocket(`${service.url}/app-api/vizid/app/im/realtime`, protocols);
  const frames: unknown[] = [];
  socket.on('message', (data) => frames.push(JSON.parse(String(data))));
  return { socket, frames, closed: new Promise((resolve) => socket.on('close', resolve)) };
}
