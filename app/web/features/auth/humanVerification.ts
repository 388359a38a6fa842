import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/** What goes with a sign-in call to show that a person makes it. Empty when the service asks for no proof. */
export interface CaptchaProof {
  readonly captchaTicket?: string;
  readonly captchaRandstr?: string;
  readonly captchaClient?: string;
}

let isOpen = false;

/** Asks the user for the proof of work that the service's security configuration demands. */
export async function runHumanVerification(config: unknown, signal?: AbortSignal): Promise<CaptchaProof> {
  refuseWhenAborted(signal);
  const { captchaRequired, captchaReady, provider, challenge } = recordOrEmpty(config);
  if (typeof captchaRequired !== 'boolean') throw new Error('无法读取登录安全配置，请稍后重试');
  if (!captchaRequired) return {};
  if (captchaReady !== true) throw new Error('人机验证尚未配置，请联系管理员');
  const { parameters, signature } = recordOrEmpty(challenge);
  if (provider !== 'altcha' || !parameters || !signature) throw new Error('人机验证配置已变化，请刷新页面重试');
  if (!crypto.subtle) throw new Error('当前环境不支持安全验证，请使用 HTTPS 或本机地址');
  if (isOpen) throw new Error('请先完成当前的人机验证');

  isOpen = true;
  try {
    const { solveInDialog } = await loadDialog();
    refuseWhenAborted(signal);
    const ticket = await solveInDialog(challenge, signal);
    return { captchaTicket: ticket, captchaRandstr: 'altcha', captchaClient: 'web' };
  } finally {
    isOpen = false;
  }
}

function refuseWhenAborted(signal?: AbortSignal): void {
  if (signal?.aborted) throw new Error('已取消人机验证');
}

/** The widget is as large as the whole login page, so it comes only when the service wants it. */
const loadDialog = () =>
  import('./VerificationDialog.tsx').catch(() => {
    // The service has just answered, so the network is there: a release has replaced the file, and only a reload brings the new one.
    throw new Error('人机验证配置已变化，请刷新页面重试');
  });
