import { solveChallenge } from 'altcha-lib';
import { deriveKey } from 'altcha-lib/algorithms/pbkdf2';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { type Ask, clientOf, signIn } from '#local-service/testClient.ts';

const { chenYu } = demoUsers;
const newcomer = '13700137000';

let service: LocalService;
let visitor: Ask;

beforeEach(async () => {
  service = await openLocalService();
  visitor = clientOf(service);
});
afterEach(() => service.close());

test('a code from an SMS serves once, for its own purpose, for five minutes', async () => {
  const { smsCode } = service.control.auth;
  const register = () =>
    visitor('POST auth/sms/register', {
      mobile: newcomer,
      code: smsCode(newcomer, 'register') ?? '',
      password: 'Newcomer@1',
      acceptedUserService: true,
      acceptedPrivacy: true,
    });
  const signInWith = (code = '') => visitor('POST auth/sms/login', { mobile: newcomer, code });

  await visitor('POST auth/sms/send', { mobile: newcomer, scene: 22 });
  expect(await signInWith(smsCode(newcomer, 'register'))).toMatchObject({ code: 400 });
  service.control.moveClock(6 * 60_000);
  expect(await register()).toMatchObject({ code: 400, msg: '验证码不正确或已过期' });
  await visitor('POST auth/sms/send', { mobile: newcomer, scene: 22 });
  expect(await register()).toMatchObject({ code: 0 });

  await visitor('POST auth/sms/send', { mobile: newcomer, scene: 21 });
  const code = smsCode(newcomer, 'login');
  expect(await signInWith(code)).toMatchObject({ data: { accessToken: expect.any(String) } });
  expect(await signInWith(code)).toMatchObject({ code: 400 });
});

test('a proof of work is asked of everybody and serves once', async () => {
  service.control.humanVerification.demand();
  const attempt = (captchaTicket?: string) =>
    visitor('POST auth/password/login', { mobile: chenYu.mobile, password: chenYu.password, captchaTicket });
  expect(await attempt()).toMatchObject({ code: 428 });

  const { challenge } = (await visitor('GET auth/sms/security')).data as { challenge: Parameters<typeof solveChallenge>[0]['challenge'] };
  const solution = await solveChallenge({ challenge, deriveKey });
  const ticket = btoa(JSON.stringify({ challenge, solution }));
  const forged = btoa(JSON.stringify({ challenge: { ...challenge, signature: '00' }, solution }));
  expect(await attempt(forged)).toMatchObject({ code: 428 });
  expect(await attempt(ticket)).toMatchObject({ code: 0 });
  expect(await attempt(ticket)).toMatchObject({ code: 428 });
});

test('a user with an authenticator gets no session before its code', async () => {
  service.control.auth.useAuthenticator(chenYu.mobile, '246810');
  const { data } = await visitor('POST auth/password/login', { mobile: chenYu.mobile, password: chenYu.password });
  expect(data).toEqual({ mfaRequired: true, mfaToken: expect.any(String) });
  expect(await visitor('POST auth/totp/verify', { ...Object(data), code: '000000' })).toMatchObject({ code: 400 });
  expect(await visitor('POST auth/totp/verify', { ...Object(data), code: '246810' })).toMatchObject({ data: { userId: chenYu.id } });
});

test('a WeChat code signs in whoever confirms it, but only the window that asked for it', async () => {
  const start = await visitor('GET auth/wechat/mini/qr/start');
  const { state, pollSecret, verificationCode } = start.data as Record<'state' | 'pollSecret' | 'verificationCode', string>;
  const poll = (secret = pollSecret) => visitor('POST auth/wechat/mini/qr/poll', { state, pollSecret: secret });
  expect(await poll()).toMatchObject({ data: { status: 'waiting' } });
  service.control.wechatLogin.scan(verificationCode);
  expect(await poll()).toMatchObject({ data: { status: 'scanned' } });
  service.control.wechatLogin.confirm(verificationCode, chenYu.id);
  expect(await poll('another')).toMatchObject({ code: 403 });
  expect(await poll()).toMatchObject({ data: { status: 'success', userId: chenYu.id } });
});

test('a new version of the terms waits for each user, and an older one can no longer be accepted', async () => {
  const ask = await signIn(service, chenYu);
  const pending = async () => Object((await ask('GET agreement/status')).data).pendingTypes;
  const accept = (version: string) => ask('POST agreement/accept', { type: 'privacy', version, requestKey: `privacy-${version}` });
  expect(await pending()).toEqual([]);
  service.control.agreements.publish('privacy', { version: '2.1' });
  expect(await pending()).toEqual(['privacy']);
  expect(await accept('2.0')).toMatchObject({ code: 409 });
  expect(await accept('2.1')).toMatchObject({ code: 0 });
  expect(await pending()).toEqual([]);
});
