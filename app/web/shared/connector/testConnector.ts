import { onTestFinished, vi } from 'vitest';
import { type Call, json, serve } from '#web/testService.ts';

/** The body of an answer, or a function that gives the whole response. */
type ConnectorAnswer = object | (() => Response | Promise<Response>);

export const refusal =
  (body: object, status = 500) =>
  (): Response =>
    json(body, status);
export const noConnection: ConnectorAnswer = () => Promise.reject(new TypeError('Failed to fetch'));

const health = {
  service: 'telvaro-local-connector',
  version: 12,
  deviceId: 'pc-1',
  machineName: 'DESKTOP-01',
  capabilities: ['local-auth', 'network-settings', 'local-sessions'],
};

const healthy: Record<string, readonly ConnectorAnswer[]> = {
  '/health': [health],
  '/auth/status': [{ authenticated: true, mode: 'chatgpt' }],
  '/local/state': [{}],
};

/**
 * Plays the connector and the service: each path gives its answers in turn, and repeats the last one. A path without answers gives those of
 * a healthy connector, or the status 404.
 */
export function serveConnector(answers: Record<string, readonly ConnectorAnswer[]>): readonly Call[] {
  const asked = new Map<string, number>();
  return serve(({ path }) => {
    const known = answers[path] ?? healthy[path] ?? [refusal({}, 404)];
    const count = asked.get(path) ?? 0;
    asked.set(path, count + 1);
    const answer = known[Math.min(count, known.length - 1)] ?? {};
    return typeof answer === 'function' ? answer() : json(answer);
  });
}

/** The event streams that the code under test has opened, newest last. */
export function serveEvents() {
  const streams: FakeEventSource[] = [];
  class FakeEventSource extends EventTarget {
    readonly url: string;
    isOpen = true;

    constructor(url: string) {
      super();
      this.url = url;
      streams.push(this);
    }
    close() {
      this.isOpen = false;
    }
    sendState(data: object | string) {
      this.dispatchEvent(new Event('open'));
      this.dispatchEvent(new MessageEvent('state', { data: typeof data === 'string' ? data : JSON.stringify(data) }));
    }
    fail() {
      this.dispatchEvent(new Event('error'));
    }
  }
  vi.stubGlobal('EventSource', FakeEventSource);
  onTestFinished(() => void vi.unstubAllGlobals());
  return streams;
}
