import { randomBytes } from 'node:crypto';
import { createChallenge, type Payload, verifySolution } from 'altcha-lib';
import { deriveKey } from 'altcha-lib/algorithms/pbkdf2';
import { fileAnswer, successAnswer } from '#local-service/core/answers.ts';
import { anyone, type Core, type Endpoints, type OpenCall } from '#local-service/core/family.ts';
import { found, refuse } from '#local-service/core/refusal.ts';
import { captchaWidget } from './captchaWidget.ts';

const hmacSignatureSecret = randomBytes(32).toString('hex');
const challengeLife = 10 * 60_000;

/**
 * Keeps robots off the sign-in, once it is told to: each attempt then costs a proof of work.
 * Other clients prove themselves on a page of their own, with the widget of an outside vendor.
 */
export function humanVerification({ clock }: Core) {
  let demanded = false;
  const spentTickets = new Set<string>();
  const vendorSessions = new Map<string, 'open' | 'verified'>();

  const newChallenge = () =>
    createChallenge({
      algorithm: 'PBKDF2/SHA-256',
      cost: 1_000,
      deriveKey,
      hmacSignatureSecret,
      expiresAt: Math.floor((clock.now() + challengeLife) / 1000),
    });

  async function expectProof({ body, headers }: OpenCall) {
    if (!demanded) return;
    const ticket = body.text('captchaTicket', headers.get('X-Captcha-Ticket'));
    if (!ticket) refuse(428, '请先完成人机验证');
    if (spentTickets.has(ticket) || !(await isSolved(ticket))) refuse(428, '人机验证已失效，请重新验证');
    spentTickets.add(ticket);
  }

  const openSession = ({ body }: OpenCall) => {
    const session = body.text('session');
    if (vendorSessions.get(session) !== 'open') refuse(400, '验证请求已失效，请返回重试');
    return session;
  };

  const endpoints: Endpoints = {
    'GET auth/sms/security': anyone(async () =>
      demanded
        ? { captchaRequired: true, captchaReady: true, provider: 'altcha', challenge: await newChallenge() }
        : { captchaRequired: false },
    ),

    'POST auth/sms/captcha/app/config': anyone((call) => {
      openSession(call);
      return successAnswer({
        captchaRequired: true,
        captchaReady: true,
        captchaAppId: '190000000',
        aidEncrypted: randomBytes(24).toString('base64'),
        aidEncryptedType: 'cbc',
        aidEncryptedExpiresAt: Math.floor(clock.now() / 1000) + 300,
      });
    }),
    'POST auth/sms/captcha/app/complete': anyone((call) => {
      if (!call.body.text('captchaTicket') || !call.body.text('captchaRandstr')) refuse(400, '人机验证凭证无效');
      vendorSessions.set(openSession(call), 'verified');
      return successAnswer({});
    }),
    'GET /captcha/widget.js': anyone(() => fileAnswer(captchaWidget, 'text/javascript')),
  };

  return {
    endpoints,
    /** An endpoint for everybody who is no robot. */
    forPeople: (answer: (call: OpenCall) => unknown) =>
      anyone(async (call) => {
        await expectProof(call);
        return answer(call);
      }),
    control: {
      demand() {
        demanded = true;
      },
      /** What another client does before it opens the captcha page with this session. */
      startVendorSession() {
        const session = randomBytes(32).toString('hex');
        vendorSessions.set(session, 'open');
        return session;
      },
      isVendorSessionVerified: (session: string) => found(vendorSessions.get(session), '验证请求不存在') === 'verified',
    },
  };
}

async function isSolved(ticket: string): Promise<boolean> {
  try {
    const { challenge, solution } = JSON.parse(Buffer.from(ticket, 'base64').toString()) as Payload;
    return (await verifySolution({ challenge, solution, deriveKey, hmacSignatureSecret })).verified;
  } catch {
    return false;
  }
}
