import { randomInt, randomUUID } from 'node:crypto';
import { anyone, type Core, type Endpoints } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';
import { agreements } from './agreements.ts';
import { humanVerification } from './humanVerification.ts';
import { invites } from './personal/invites.ts';

type Purpose = 'login' | 'register' | 'reset';

const codeLife = 5 * 60_000;
const purposeOfScene = new Map<number, Purpose>([
  [21, 'login'],
  [22, 'register'],
]);

/** Passwords, codes sent by SMS, and the one-time codes of those who use an authenticator app. */
export function auth(core: Core) {
  const { users, sessions, clock, newId, inDemo } = core;
  const { forPeople } = core.family(humanVerification);
  const { acceptAll } = core.family(agreements);

  const sentCodes = new Map<string, { readonly code: string; readonly until: number }>();
  const authenticatorCodes = new Map<string, string>();
  const secondSteps = new Map<string, User>();

  const userWith = (mobile: string) => [...users.values()].find((user) => user.mobile === mobile);

  function sendCode(mobile: string, purpose: Purpose) {
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    sentCodes.set(`${purpose} ${mobile}`, { code, until: clock.now() + codeLife });
    inDemo(0, () => console.log(`SMS to ${mobile}: ${code}`));
  }

  function spendCode(mobile: string, purpose: Purpose, code: string) {
    const sent = sentCodes.get(`${purpose} ${mobile}`);
    if (sent?.code !== code || sent.until < clock.now()) refuse(400, '验证码不正确或已过期');
    sentCodes.delete(`${purpose} ${mobile}`);
  }

  function signIn(user: User) {
    if (!authenticatorCodes.has(user.mobile)) return sessions.open(user);
    const mfaToken = randomUUID();
    secondSteps.set(mfaToken, user);
    return { mfaRequired: true, mfaToken };
  }

  const endpoints: Endpoints = {
    'POST auth/password/login': forPeople(({ body }) => {
      const user = userWith(body.text('mobile'));
      return user?.password === body.text('password') ? signIn(user) : refuse(400, '手机号或密码错误');
    }),

    'POST auth/sms/send': forPeople(({ body }) => {
      const mobile = body.text('mobile');
      const purpose = found(purposeOfScene.get(body.number('scene')), '不支持的验证码场景');
      if (purpose === 'register' && userWith(mobile)) refuse(400, '该手机号已注册，请直接登录');
      sendCode(mobile, purpose);
    }),

    'POST auth/sms/login': forPeople(({ body }) => {
      const mobile = body.text('mobile');
      spendCode(mobile, 'login', body.text('code'));
      return signIn(found(userWith(mobile), '该手机号尚未注册'));
    }),

    'POST auth/totp/verify': forPeople(({ body }) => {
      const mfaToken = body.text('mfaToken');
      const user = found(secondSteps.get(mfaToken), '登录已过期，请重新登录');
      if (authenticatorCodes.get(user.mobile) !== body.text('code')) refuse(400, '动态验证码不正确');
      secondSteps.delete(mfaToken);
      return sessions.open(user);
    }),

    'POST auth/sms/register': forPeople(({ body }) => {
      const mobile = body.text('mobile');
      if (!body.flag('acceptedUserService') || !body.flag('acceptedPrivacy')) refuse(400, '请先同意用户服务协议和隐私政策');
      spendCode(mobile, 'register', body.text('code'));
      const user = newUser(newId(), mobile, body.text('password'));
      users.set(user.id, user);
      acceptAll(user.id);
      core.family(invites).bind(user.id, body.text('inviteCode', ''));
    }),

    // Whoever asks does not learn whether the number has an account.
    'POST auth/password/reset/sms/send': forPeople(({ body }) => {
      const mobile = body.text('mobile');
      if (userWith(mobile)) sendCode(mobile, 'reset');
    }),

    'POST auth/password/reset': forPeople(({ body }) => {
      const mobile = body.text('mobile');
      spendCode(mobile, 'reset', body.text('code'));
      found(userWith(mobile), '该手机号尚未注册').password = body.text('password');
    }),

    'POST auth/token/refresh': anyone(({ body }) => sessions.refresh(body.text('refreshToken')) ?? refuse(401, '登录已过期，请重新登录')),

    'POST auth/logout': anyone(({ accessToken }) => sessions.end(accessToken)),
  };

  return {
    endpoints,
    control: {
      /** The newest code that came to this phone for that purpose. */
      smsCode: (mobile: string, purpose: Purpose) => sentCodes.get(`${purpose} ${mobile}`)?.code,
      /** From now on the sign-ins of this number ask for the authenticator's code, which is this one. */
      useAuthenticator: (mobile: string, code: string) => void authenticatorCodes.set(mobile, code),
    },
  };
}

const newUser = (id: bigint, mobile: string, password: string): User => ({
  id,
  mobile,
  password,
  profile: {
    nickname: `用户${mobile.slice(-4)}`,
    avatarUrl: `/profile/avatar/${id}`,
    bio: '',
    gender: 0,
    regionCode: '',
    timezone: 'Asia/Shanghai',
  },
});
