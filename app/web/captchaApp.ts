import { failureText } from '#web/shared/format/failureText.ts';
import { apiBaseUrl, captchaScriptUrl } from './buildSettings.ts';
import { pickNumber, pickText, type Row, recordOrEmpty } from './shared/api/answerReaders.ts';
import { hearServiceTime, serviceNow } from './shared/api/serviceClock.ts';

declare global {
  interface Window {
    /** What the vendor's script brings. */
    readonly TencentCaptcha?: new (
      appId: string,
      onResult: (result: unknown) => void,
      options: { readonly userLanguage: string; readonly aidEncrypted: string; readonly aidEncryptedType: string },
    ) => { show(): void };
  }
}

/** Another client has opened this page to prove that a person uses it, and goes on by itself afterwards. */
const session = new URLSearchParams(location.hash.slice(1)).get('session') ?? '';
// The next session may be opened in the same window, where a new fragment alone loads nothing.
window.addEventListener('hashchange', () => location.reload());

const startButton = document.querySelector('#start');
const allowStart = (allowed: boolean) => startButton?.toggleAttribute('disabled', !allowed);
const message = document.querySelector<HTMLElement>('#message');
/** The button is locked by then, so the focus is here, and the vendor's dialog gives it back. */
function say(text: string): void {
  message?.replaceChildren(text);
  message?.focus();
}

prepare().then(
  () => allowStart(true),
  (failure) => say(failureText(failure, '验证加载失败')),
);

startButton?.addEventListener('click', async () => {
  allowStart(false);
  say('正在验证…');
  try {
    await verify();
    say('验证已完成，正在返回登录页面。');
  } catch (failure) {
    say(failureText(failure, '验证加载失败，请重试。'));
    allowStart(true);
  }
});

async function prepare(): Promise<void> {
  if (!/^[0-9a-f]{64}$/.test(session)) throw new Error('验证请求无效，请返回重试');
  await readConfig();
  await loadWidget();
}

async function verify(): Promise<void> {
  const result = await askUser(await readConfig());
  const captchaTicket = pickText(result, 'ticket');
  const captchaRandstr = pickText(result, 'randstr');
  const isPassed = result.ret === 0 && captchaTicket && captchaRandstr && !captchaTicket.startsWith('trerror_');
  if (!isPassed) throw new Error('人机验证未通过或已取消，请重试。');
  await call('sms/captcha/app/complete', { session, captchaTicket, captchaRandstr });
}

async function readConfig() {
  const answer = await call('sms/captcha/app/config', { session });
  const appId = pickText(answer, 'captchaAppId');
  const aidEncrypted = pickText(answer, 'aidEncrypted');
  const aidEncryptedType = pickText(answer, 'aidEncryptedType');
  const isValid = aidEncryptedType === 'cbc' && (pickNumber(answer, 'aidEncryptedExpiresAt') ?? 0) * 1000 > serviceNow();
  if (answer.captchaRequired !== true || answer.captchaReady !== true || !appId || !aidEncrypted || !isValid) {
    throw new Error('人机验证鉴权配置缺失或已过期，请返回重试');
  }
  return { appId, aidEncrypted, aidEncryptedType };
}

function loadWidget(): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = captchaScriptUrl;
    script.onload = () => resolve();
    script.onerror = () => reject(new Error('验证加载失败'));
    setTimeout(reject, 15_000, new Error('验证加载超时，请返回重试'));
    document.head.append(script);
  });
}

function askUser({ appId, ...key }: Awaited<ReturnType<typeof readConfig>>): Promise<Row> {
  return new Promise((resolve) => {
    if (!window.TencentCaptcha) throw new Error('验证加载失败，请重试。');
    new window.TencentCaptcha(appId, (result) => resolve(recordOrEmpty(result)), { userLanguage: 'zh-cn', ...key }).show();
  });
}

async function call(path: string, body: Row): Promise<Row> {
  const answer = await fetch(`${apiBaseUrl}/app-api/vizid/app/auth/${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    credentials: 'omit',
    body: JSON.stringify(body),
  })
    .then((response) => {
      hearServiceTime(response);
      return response.json();
    })
    .catch(() => undefined);
  const envelope = recordOrEmpty(answer);
  if (envelope.code !== 0 && envelope.code !== 200) throw new Error(pickText(envelope, 'msg') || '验证失败');
  return recordOrEmpty(envelope.data);
}
