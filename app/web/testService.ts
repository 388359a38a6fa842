import { onTestFinished, vi } from 'vitest';

export interface Call {
  readonly origin: string;
  readonly path: string;
  readonly method: string;
  readonly headers: Headers;
  readonly query: URLSearchParams;
  readonly body: string;
}

export const json = (body: unknown, status = 200) => new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });

/** Answers every request of a test by the given function and keeps a record of them. */
export function serve(answer: (call: Call, count: number) => Response | Promise<Response>): readonly Call[] {
  const calls: Call[] = [];
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    const url = new URL(address, 'http://service.test');
    const call = {
      origin: url.origin,
      path: url.pathname,
      method: init.method ?? '',
      headers: new Headers(init.headers),
      query: url.searchParams,
      body: String(init.body ?? ''),
    };
    calls.push(call);
    return answer(call, calls.length);
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  return calls;
}
