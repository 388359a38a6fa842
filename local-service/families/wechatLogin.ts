/*
 * Lets a browser sign in by a code while the confirmation happens elsewhere. Starting creates a
 * ticket under a six-digit number; the WeChat side, played by demo timers or by `control`, moves
 * its progress; polling reads that progress and, on success, turns the ticket into a session. The
 * three meet in the `tickets` map.
 */
import { randomBytes, randomInt } from 'node:crypto';
import { anyone, type Core, type Endpoints } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { codePicture } from './codePicture.ts';
import { humanVerification } from './humanVerification.ts';

type Progress = { readonly status: 'waiting' | 'scanned' } | { readonly status: 'success'; readonly userId: bigint };

interface Ticket {
  readonly pollSecret: string;
  readonly until: number;
  progress: Progress;
}

/**
 * In milliseconds; the answer to the start gives it as 120 seconds.
 */
const ticketLife = 120_000;

/** Signing in by a code that is scanned and confirmed in WeChat. */
export function wechatLogin(core: Core) {
  const { users, sessions, clock, inDemo } = core;
  const { forPeople } = core.family(humanVerification);
  const tickets = new Map<string, Ticket>();

  const inWechat = (verificationCode: string, progress: Progress) => {
    found(tickets.get(verificationCode), '登录码不存在').progress = progress;
  };

  const endpoints: Endpoints = {
    'GET auth/wechat/mini/qr/start': forPeople(() => {
      // Padded to keep six digits: 42 becomes "000042".
      const verificationCode = String(randomInt(1_000_000)).padStart(6, '0');
      const pollSecret = randomBytes(32).toString('base64url');
      tickets.set(verificationCode, { pollSecret, until: clock.now() + ticketLife, progress: { status: 'waiting' } });
      // In the demo the scan follows after 6 seconds and the confirmation after 10, well within
      // the life of the ticket.
      inDemo(6_000, () => inWechat(verificationCode, { status: 'scanned' }));
      inDemo(10_000, () => inWechat(verificationCode, { status: 'success', userId: demoUsers.linMu.id }));
      return {
        state: verificationCode,
        pollSecret,
        verificationCode,
        qrImage: codePicture(verificationCode),
        expiresInSeconds: ticketLife / 1000,
        pollIntervalMillis: 1_000,
      };
    }),

    'POST auth/wechat/mini/qr/poll': anyone(({ body }) => {
      const state = body.text('state');
      const ticket = tickets.get(state);
      // An unknown number and a wrong secret get the same refusal. Knowing the number shown in the
      // picture is not enough to poll.
      if (ticket?.pollSecret !== body.text('pollSecret')) refuse(403, '登录码无效，请刷新重试');
      // Checked before the progress, so a confirmation that is fetched too late does not sign
      // anybody in.
      if (ticket.until < clock.now()) return { status: 'expired' };
      const { progress } = ticket;
      if (progress.status !== 'success') return progress;
      // Removed before the session is opened: a ticket signs in once, and a further poll is
      // refused.
      tickets.delete(state);
      return { status: 'success', ...sessions.open(found(users.get(progress.userId), '用户不存在')) };
    }),
  };

  return {
    endpoints,
    control: {
      /** What happens in WeChat to the code that shows this number. */
      scan: (verificationCode: string) => inWechat(verificationCode, { status: 'scanned' }),
      confirm: (verificationCode: string, userId: bigint) => inWechat(verificationCode, { status: 'success', userId }),
    },
  };
}
