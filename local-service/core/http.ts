import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { HttpBindings } from '@hono/node-server';
import { serveStatic } from '@hono/node-server/serve-static';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { type Context, Hono, type HonoRequest } from 'hono';
import { compress } from 'hono/compress';
import { partOf } from './answers.ts';
import type { Core, Endpoint, Endpoints, OpenCall } from './family.ts';
import { fieldsOf } from './fields.ts';
import { readJson, writeJson } from './json.ts';
import { createLedger } from './ledger.ts';
import { Refusal, refuse } from './refusal.ts';
import type { SeenRequest, Traffic } from './traffic.ts';

interface Environment {
  Bindings: HttpBindings;
  Variables: { seen: SeenRequest };
}

const apiBase = '/app-api/vizid/app/';
const html = { 'Content-Type': 'text/html; charset=utf-8' };

interface WebFiles {
  /** The folder of the built window app. */
  readonly webFiles?: string;
  /** HTML that stands beside the window app on each of its pages. */
  readonly pageNote?: string;
}

/** Answers requests from the families and, for all that is not the service's own, from the files of the window app. */
export function createApp(core: Core, traffic: Traffic, families: readonly Endpoints[], { webFiles, pageNote = '' }: WebFiles) {
  const app = new Hono<Environment>();
  const once = createLedger();

  app.use(async (c, next) => {
    const { method, path } = c.req;
    const userId = core.sessions.userOf(tokenOf(c.req))?.id;
    const seen: SeenRequest = { method, path, query: c.req.query(), headers: c.req.header(), body: {}, userId };
    c.set('seen', seen);
    seen.body = await readBody(c.req);

    const { lose, says, status, code = status, msg = '', answerMayGo } = await traffic.meet(seen);
    const lost = () => (says === undefined ? cut(c) : new Response(says));
    if (lose === 'request') return lost();
    if (code) refuse(code, msg, status);
    await next();
    seen.code ??= c.res.status;
    // Clients tell by it how much time is left, also after a test has moved the clock.
    c.header('Date', new Date(core.clock.now()).toUTCString());
    await answerMayGo;
    if (lose === 'answer') c.res = lost();
  });

  for (const [name, endpoint] of families.flatMap((endpoints) => Object.entries(endpoints))) {
    const [method = '', path = ''] = name.split(' ');
    app.on(method, path.startsWith('/') ? path : apiBase + path, async (c) => {
      const call = callOf(core, endpoint, c);
      let repeats = true;
      const answer = async () => {
        repeats = false;
        const data = await dataOf(endpoint, call);
        return data instanceof Response ? data : writeJson({ code: 0, msg: '', data: data ?? null });
      };
      const writes = method !== 'GET' && call.requestId;
      const key = [call.user?.id, name, c.req.path, call.requestId].join();
      const sent = writes ? await once(key, [call.query.values, call.body.values], answer) : await answer();
      if (typeof sent !== 'string') return partOf(sent, call.headers.get('Range'));
      return envelope(c, repeats && 'repeatedIn' in endpoint ? markRepeated(sent, endpoint.repeatedIn) : sent, 0);
    });
  }

  if (webFiles) {
    const page = async () => (await readFile(join(webFiles, 'index.html'), 'utf8')).replace('</body>', () => `${pageNote}</body>`);
    app.get('*', async (c, next) => (isPagePath(c.req.path) ? c.body(await page(), 200, html) : next()));
    app.get('*', compress(), serveStatic({ root: webFiles }));
  }
  app.all('*', () => refuse(404, '请求地址不存在', 404));

  app.onError((error, c) => {
    if (!(error instanceof Refusal)) console.error(error);
    const { code, httpStatus } = error instanceof Refusal ? error : { code: 500, httpStatus: 500 };
    return envelope(c, writeJson({ code, msg: error.message, data: null }), code, httpStatus);
  });
  return app;
}

function callOf(core: Core, endpoint: Endpoint, c: Context<Environment>): OpenCall {
  const { headers } = c.req.raw;
  const body = fieldsOf(c.get('seen').body);
  const accessToken = tokenOf(c.req);
  return {
    user: core.sessions.userOf(accessToken) ?? null,
    accessToken,
    requestId: 'requestId' in endpoint ? body.text(endpoint.requestId) : (headers.get('X-Request-Id') ?? ''),
    path: fieldsOf(c.req.param()),
    query: fieldsOf(c.req.query()),
    body,
    headers,
  };
}

const tokenOf = (request: HonoRequest) => request.header('Authorization')?.replace(/^Bearer /, '') ?? '';

async function readBody(request: HonoRequest): Promise<Readonly<Record<string, unknown>>> {
  const type = request.header('Content-Type') ?? '';
  if (type.startsWith('multipart/form-data')) return request.parseBody();
  const text = await request.text();
  if (type === 'application/sdp') return { sdp: text };
  try {
    return Object(readJson(text || '{}'));
  } catch {
    return refuse(400, '请求内容不是有效的 JSON', 400);
  }
}

function dataOf(endpoint: Endpoint, call: OpenCall) {
  const { user } = call;
  if (!user && call.accessToken) refuse(401, '登录已过期，请重新登录', 401);
  if ('open' in endpoint) return endpoint.answer(call);
  if (!user) refuse(401, '账号未登录', 401);
  const answer = typeof endpoint === 'function' ? endpoint : endpoint.answer;
  return answer({ ...call, user });
}

function markRepeated(text: string, field: string) {
  const answer = Object(readJson(text));
  return writeJson({ ...answer, data: { ...answer.data, [field]: true } });
}

function envelope(c: Context<Environment>, text: string, code: number, status = 200) {
  c.get('seen').code = code;
  return new Response(text, { status, headers: { 'Content-Type': 'application/json; charset=utf-8' } });
}

/** The client sees its connection break. */
function cut(c: Context<Environment>) {
  c.env.incoming.socket.destroy();
  return RESPONSE_ALREADY_SENT;
}

/** A route of the window app. A file that is missing stays missing. */
const isPagePath = (path: string) => !/^\/(app-api|workflow-api)\//.test(path) && !extname(path);
