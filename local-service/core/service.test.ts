/*
 * Runs a real service with the auth family and a small notes family, and asks it over HTTP and
 * over the realtime socket. A new service and a sign-in of chenYu stand before each test, so
 * texts, faults and clock start afresh. Tests cause trouble through service.control, which sets
 * faults, moves the clock and ends tokens, and then compare the answers with what service.state
 * says was written. Two tests near the end build a bare core instead, to look at how families open
 * each other and at the clock.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { auth } from '#local-service/families/auth.ts';
import { clientOf, listen, signIn } from '#local-service/testClient.ts';
import { eventAnswer, fileAnswer } from './answers.ts';
import { createCore } from './core.ts';
import { type Core, type Endpoints, type Family, once } from './family.ts';
import { expectVersion, refuse } from './refusal.ts';
import { openService } from './service.ts';

const { linMu, chenYu } = demoUsers;

/** A family with an endpoint of each kind. */
function notes({ newId, publish, clock, inDemo }: Core) {
  const texts: string[] = [];
  // Five seconds on the service clock, which the demo test passes by moving the clock exactly that
  // far.
  inDemo(5_000, () => texts.push('别人写的'));

  // The wait runs on the service clock, so the second event comes when a test moves that clock by
  // a minute.
  async function* stages() {
    yield ['turn_stage', { text: '正在整理' }] as const;
    await clock.wait(60_000);
    yield ['turn_done', { id: newId() }] as const;
  }

  const endpoints: Endpoints = {
    'GET notes': ({ user }) => ({ owner: user.id, texts }),
    'POST notes': ({ user, body }) => {
      // refuse throws, so an empty text is neither stored nor published. The test that sends again
      // after a refusal needs this.
      if (!body.text('text')) refuse(400, '请填写内容');
      texts.push(body.text('text'));
      publish(user.id, { type: 'note', about: body.id('about', null) });
      return { id: newId(), about: body.id('about', null) };
    },
    'POST notes/about': ({ body }) => body.id('about'),
    'POST notes/keyed': once('noteKey', ({ body }) => texts.push(body.text('text'))),
    'PUT notes/version': ({ body }) => expectVersion(3, body.number('expectedVersion')),
    'POST notes/file': async ({ body }) => ({ name: body.file('file').name, text: await body.file('file').text() }),
    'GET notes/file': () => fileAnswer('0123456789', 'text/plain', '笔记.txt'),
    'GET notes/stream': () => eventAnswer(stages()),
  };
  return { endpoints, state: { texts } };
}

const open = (demo = false) => openService([linMu, chenYu], { auth, notes }, { demo });

let service: Awaited<ReturnType<typeof open>>;
let ask: Awaited<ReturnType<typeof signIn>>;

beforeEach(async () => {
  service = await open();
  ask = await signIn(service, chenYu);
});
afterEach(() => service.close());

test('ids beyond 2^53 stay exact in bodies and in answers, sent as a number or as text', async () => {
  // The bodies are written out as text because a number literal of this size would be rounded
  // before it was sent.
  for (const body of ['{"text":"一","about":9007199254740993123}', '{"text":"一","about":"9007199254740993123"}']) {
    expect(await ask('POST notes', body)).toMatchObject({ data: { about: 9_007_199_254_740_993_123n } });
  }
  expect(await ask('GET notes')).toMatchObject({ data: { owner: chenYu.id } });
});

// A leading zero, 2^63 (one more than a signed 64-bit integer holds), a negative number and null.
// The endpoint calls body.id without the null that 'POST notes' passes as a second argument.
test.each(['0123', '9223372036854775808', -7, null])('%j is no id', async (about) => {
  expect(await ask('POST notes/about', { about })).toMatchObject({ code: 400 });
});

describe('a write with a request id', () => {
  const key = { 'X-Request-Id': 'r1' };

  // Each run of the endpoint takes a newId, so an equal answer shows that the first one was given
  // again and the write did not run twice.
  test('takes effect once and is answered the same again', async () => {
    const first = await ask('POST notes', { text: '一', about: 7 }, key);
    // The fields stand in another order, which the ledger sorts away before it compares payloads.
    expect(await ask('POST notes', { about: 7, text: '一' }, key)).toEqual(first);
    expect(await ask('POST notes', { text: '二', about: 7 }, key)).toMatchObject({ code: 409 });
    // The query is part of what is compared: the same body under the same id is refused once
    // agentId is added.
    expect(await ask('POST notes?agentId=5', { text: '一', about: 7 }, key)).toMatchObject({ code: 409 });
    expect(service.state.notes.texts).toEqual(['一']);
  });

  // Both users send r1 with different texts. If the id alone were the key, the second write would
  // be refused with 409.
  test('does not stand for the write of another user', async () => {
    const other = await signIn(service, linMu);
    await ask('POST notes', { text: '一' }, key);
    await other('POST notes', { text: '二' }, key);
    expect(service.state.notes.texts).toEqual(['一', '二']);
  });

  // The ledger forgets an id when its write is rejected. Otherwise the second text would meet the
  // first payload under r1 and get 409.
  test('can be sent again after a refusal', async () => {
    expect(await ask('POST notes', { text: '' }, key)).toMatchObject({ code: 400 });
    expect(await ask('POST notes', { text: '一' }, key)).toMatchObject({ code: 0 });
  });

  test('carries it in the body where its family says so', async () => {
    // The second k1 is answered from the first write, and the body without a noteKey is refused,
    // so one text remains after three requests.
    for (const [body, code] of [
      [{ noteKey: 'k1', text: '一' }, 0],
      [{ noteKey: 'k1', text: '一' }, 0],
      [{ text: '一' }, 400],
    ] as const) {
      expect(await ask('POST notes/keyed', body)).toMatchObject({ code });
    }
    expect(service.state.notes.texts).toEqual(['一']);
  });
});

describe('a fault', () => {
  // The client sees the same broken connection in both cases. Only the state tells them apart: a
  // lost request never reached the endpoint, a lost answer comes after the text was stored.
  test.each([
    ['request', []],
    ['answer', ['一']],
  ] as const)('that loses the %s leaves %j written', async (lose, written) => {
    service.control.next({ method: 'POST', path: '/notes' }, { lose });
    await expect(ask('POST notes', { text: '一' })).rejects.toThrow('fetch failed');
    expect(service.state.notes.texts).toEqual(written);
    // A fault without times strikes one request, so this one passes.
    expect(await ask('POST notes', { text: '二' })).toMatchObject({ code: 0 });
  });

  test('can hold an answer after the write', async () => {
    const fault = service.control.next({ path: /notes$/ }, { hold: 'answer' });
    const answer = ask('POST notes', { text: '一' });
    expect(await fault.struck).toMatchObject({ method: 'POST' });
    // struck resolves when the request is noted, before the endpoint has run, so the text has to
    // be waited for.
    await expect.poll(() => service.state.notes.texts).toEqual(['一']);
    fault.release();
    expect(await answer).toMatchObject({ code: 0 });
  });

  test('answers with a status or a code, as often as it says', async () => {
    // The first waiting fault that matches is taken. The 502 counts down 2, 1, 0 and is removed,
    // the third request meets the 428, and the fourth meets none.
    service.control.next({}, { status: 502, times: 2 });
    service.control.next({}, { code: 428, msg: '请确认工作量' });
    for (const [status, code] of [
      [502, 502],
      [502, 502],
      [200, 428],
      [200, 0],
    ]) {
      expect(await ask('GET notes')).toMatchObject({ status, code });
    }
  });
});

describe('a sign-in', () => {
  test('is needed, and its access token expires', async () => {
    expect(await clientOf(service)('GET notes')).toMatchObject({ status: 401 });
    expect(await ask('GET notes')).toMatchObject({ status: 200 });
    // One minute more than the thirty that an access token lasts.
    service.control.moveClock(31 * 60_000);
    expect(await ask('GET notes')).toMatchObject({ status: 401, code: 401 });
  });

  test('is renewed once by each refresh token, though the answer may be lost', async () => {
    const refresh = (refreshToken: string, requestId = '') =>
      clientOf(service)('POST auth/token/refresh', { refreshToken }, { 'X-Request-Id': requestId });
    const renewed = (await refresh(ask.refreshToken, 'r1')).data as typeof ask;
    // The same request id brings the first answer again, although the session has already replaced
    // this refresh token. Without that id the old token is refused, with code 401 under HTTP
    // status 200.
    expect(await refresh(ask.refreshToken, 'r1')).toMatchObject({ data: renewed });
    expect(await refresh(ask.refreshToken)).toMatchObject({ status: 200, code: 401 });
    expect(await clientOf(service, renewed.accessToken)('GET notes')).toMatchObject({ data: { owner: chenYu.id } });

    // The renewed token is the one the session holds now, so its refusal comes from the revoking
    // and not from an earlier use.
    service.control.revokeRefreshTokens(chenYu.id);
    expect(await refresh(renewed.refreshToken)).toMatchObject({ code: 401 });
  });
});

describe('the realtime socket', () => {
  test('tells the windows of one user what changed, with ids as text', async () => {
    const own = listen(service, ask.accessToken);
    const other = listen(service, (await signIn(service, linMu)).accessToken);
    // A socket is registered only after its connection has passed the traffic log. Waiting for
    // both ready frames makes sure that the note below finds them.
    await expect.poll(() => [...own.frames, ...other.frames]).toEqual(Array(2).fill({ type: 'ready', heartbeatSeconds: 25 }));

    await ask('POST notes', { text: '一', about: chenYu.id });
    own.socket.send('{"type":"ping"}');
    const hint = { type: 'note', about: String(chenYu.id), serverTime: expect.any(Number) };
    // The write is answered before the ping is sent, so the hint comes first. publish adds
    // serverTime, and a pong goes out without it.
    await expect.poll(() => own.frames.slice(1)).toEqual([hint, { type: 'pong' }]);
    expect(other.frames).toHaveLength(1);

    service.control.closeSockets(chenYu.id, 1012);
    expect(await own.closed).toBe(1012);
    // Only sockets in the open state count, and the other user's socket is untouched.
    expect([chenYu, linMu].map(({ id }) => service.control.openSockets(id))).toEqual([0, 1]);
  });

  test('closes with 1008 when its token is refused', async () => {
    service.control.expireAccessTokens(chenYu.id);
    expect(await listen(service, ask.accessToken).closed).toBe(1008);
  });
});

// A code below 1000 cannot close a socket, so the connection is cut without a close frame and the
// client reports 1006. The fault is then used up, and the next request is answered normally.
test('a fault for any request may strike the socket too', async () => {
  service.control.next({}, { code: 409 });
  expect(await listen(service, ask.accessToken).closed).toBe(1006);
  expect(await ask('GET notes')).toMatchObject({ code: 0 });
});

test('a write based on an old version is refused', async () => {
  expect(await ask('PUT notes/version', { expectedVersion: 2 })).toMatchObject({ code: 409 });
  expect(await ask('PUT notes/version', { expectedVersion: 3 })).toMatchObject({ code: 0 });
});

test('the outside world acts by itself in a demo alone', async () => {
  const demo = await open(true);
  // Both clocks move equally far, so the demo option alone makes the difference. The demo service
  // is closed by hand because afterEach knows only the shared one.
  for (const { control } of [demo, service]) control.moveClock(5_000);
  expect([demo.state.notes.texts, service.state.notes.texts]).toEqual([['别人写的'], []]);
  await demo.close();
});

test('each answer tells the time of the service', async () => {
  service.control.moveClock(24 * 3_600_000);
  const { headers } = await fetch(service.url);
  // The clock is a day ahead; the hour of slack covers the time the request takes and the whole
  // seconds of the header.
  expect(Date.parse(headers.get('Date') ?? '') - Date.now()).toBeGreaterThan(23 * 3_600_000);
});

describe('what is no envelope', () => {
  const get = (path: string, headers = {}) =>
    fetch(`${service.url}/app-api/vizid/app/${path}`, { headers: { ...headers, Authorization: `Bearer ${ask.accessToken}` } });

  test('files come and go, in parts too', async () => {
    const form = new FormData();
    form.set('file', new File(['内容'], '报告.txt'));
    expect(await ask('POST notes/file', form)).toMatchObject({ data: { name: '报告.txt', text: '内容' } });

    // The file has ten bytes, 0 to 9. Both ends of a range count, so 2-4 is three bytes, -3 means
    // the last three, and 10- starts behind the end and gets 416 with the size alone.
    for (const [range, status, part, text] of [
      ['bytes=2-4', 206, 'bytes 2-4/10', '234'],
      ['bytes=-3', 206, 'bytes 7-9/10', '789'],
      ['bytes=10-', 416, 'bytes */10', ''],
    ] as const) {
      const answer = await get('notes/file', { Range: range });
      expect([answer.status, answer.headers.get('Content-Range'), await answer.text()]).toEqual([status, part, text]);
    }
  });

  test('events come as they happen', async () => {
    const { body } = await get('notes/stream');
    const reader = body!.pipeThrough(new TextDecoderStream()).getReader();
    expect(await reader.read()).toMatchObject({ value: 'event: turn_stage\ndata: {"text":"正在整理"}\n\n' });
    const last = reader.read();
    service.control.moveClock(60_000);
    // In a stream the id is a bare number of 19 digits, whereas socket frames carry ids as text.
    expect((await last).value).toMatch(/^event: turn_done\ndata: \{"id":\d{19}\}\n\n$/);
    expect(await reader.read()).toMatchObject({ done: true });
  });
});

test('families that open each other say so, and how to mend it', () => {
  const { core } = createCore([], false);
  // buyers can name sellers before that constant is set, because the body runs only when the
  // family is opened.
  const buyers = ({ family }: Core): Family => ({ endpoints: {}, state: family(sellers) });
  const sellers = ({ family }: Core): Family => ({ endpoints: {}, state: family(buyers) });
  expect(() => core.family(buyers)).toThrow('buyers → sellers → buyers. One of them has to call family(…) inside its endpoint.');
});

test('what has happened before the start happened at its own time, and nobody outside acts on it', () => {
  const { core } = createCore([], true);
  const { clock, inHistory, inDemo } = core;
  const seen: string[] = [];
  const lastYear = clock.now() - 365 * 24 * 3_600_000;
  inHistory(lastYear, () => {
    // A precision of -5 allows a difference of less than 50 seconds.
    expect(clock.now()).toBeCloseTo(lastYear, -5);
    // Counted from a year of 365 days ago, 366 days end one day from now. Moving 23 hours is too
    // early, and 2 more pass it.
    clock.after(366 * 24 * 3_600_000, () => seen.push('tomorrow'));
    inDemo(1_000, () => seen.push('never'));
  });
  clock.move(23 * 3_600_000);
  expect(seen).toEqual([]);
  clock.move(2 * 3_600_000);
  expect(seen).toEqual(['tomorrow']);
  clock.stop();
});
