import { anyone, type Core, type Endpoints } from '#local-service/core/family.ts';
import { refuse } from '#local-service/core/refusal.ts';

export function auth({ users, sessions }: Core) {
  const endpoints: Endpoints = {
    'GET auth/sms/security': anyone(() => ({ captchaRequired: false })),

    'POST auth/password/login': anyone(({ body }) => {
      const mobile = body.text('mobile');
      const user = [...users.values()].find((known) => known.mobile === mobile);
      return user?.password === body.text('password') ? sessions.open(user) : refuse(400, '手机号或密码错误');
    }),

    'POST auth/token/refresh': anyone(({ body }) => sessions.refresh(body.text('refreshToken')) ?? refuse(401, '登录已过期，请重新登录')),

    'POST auth/logout': anyone(({ accessToken }) => sessions.end(accessToken)),
  };
  return { endpoints };
}
