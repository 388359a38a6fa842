import { type FormEvent, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { outcomeOf } from '#web/shared/commands/failure.ts';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { useAuth } from './AuthProvider.tsx';
import { type CredentialField, type Credentials, findFault, type LoginMethod, readCredentials, type SignInMode } from './credentials.ts';
import { signInApi } from './signInApi.ts';
import { type FormFault, useFormCalls } from './useFormCalls.ts';

const resendAfterMs = 60_000;

const codeSent = '验证码已发送，请查收短信。';

const codeRequests = {
  login: { send: signInApi.sendLoginCode, notice: codeSent },
  register: { send: signInApi.sendRegisterCode, notice: codeSent },
  // Whoever asks does not learn whether the number has an account.
  reset: { send: signInApi.sendResetCode, notice: '请求已受理；若手机号符合找回条件，请查收短信验证码。' },
};

const doneNotices = {
  register: '注册成功，请使用手机号和密码登录。',
  reset: '密码已重置，请使用新密码登录。',
};

/** The code is used up by an attempt that was carried out though its answer was lost. */
const ifDone = {
  register: '若账号已注册成功，可直接用手机号和密码登录。',
  reset: '若密码已重置，可直接用新密码登录。',
};

/** What the sign-in page can do in each of its modes. The fields keep their own text: nothing here can lose it. */
export function useSignInForm(mode: SignInMode) {
  const { login, loginSms } = useAuth();
  const navigate = useNavigate();
  const route = recordOrEmpty(useLocation().state);
  const { running, fault, setFault, call } = useFormCalls<'submit' | 'sendCode', CredentialField>();
  const [method, setMethod] = useState<LoginMethod>('password');
  const [notice, setNotice] = useState(mode === 'login' ? pickText(route, 'notice', 'warning') : '');
  const [resendAt, setResendAt] = useState(0);

  const chooseMethod = (chosen: LoginMethod) => {
    setMethod(chosen);
    setFault();
    setNotice('');
  };

  const refuse = (form: HTMLFormElement, wrong: FormFault<CredentialField>) => {
    setFault(wrong);
    fieldOf(form, wrong.field)?.focus();
  };

  const sendCode = (button: HTMLButtonElement) => {
    const { form } = button;
    if (running || !form) return;
    const typed = readCredentials(form);
    const wrong = findFault(typed, mode, method);
    if (wrong?.field === 'mobile') return refuse(form, wrong);
    setNotice('');
    void call('sendCode', button, '验证码发送失败，请稍后重试', async (signal) => {
      await codeRequests[mode].send(typed.mobile, signal);
      setResendAt(Date.now() + resendAfterMs);
      setNotice(codeRequests[mode].notice);
      // The button rests now, and the code is what comes next.
      focusWhenIdle(fieldOf(form, 'code'));
    });
  };

  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (running) return;
    const typed = readCredentials(event.currentTarget);
    const wrong = findFault(typed, mode, method);
    if (wrong) return refuse(event.currentTarget, wrong);
    const { submitter } = event.nativeEvent as SubmitEvent;
    void call('submit', submitter, '操作失败，请稍后重试', (signal) => send(typed, signal));
  };

  async function send({ mobile, code, password, inviteCode }: Credentials, signal: AbortSignal): Promise<void> {
    if (mode === 'login') return method === 'sms' ? loginSms(mobile, code, signal) : login(mobile, password, signal);
    const sent =
      mode === 'register'
        ? signInApi.register(mobile, code, password, inviteCode.toUpperCase() || undefined, signal)
        : signInApi.resetPassword(mobile, code, password, signal);
    await sent.catch((failure: unknown) => {
      const isOpen = failure instanceof RequestError && outcomeOf(failure) === 'unconfirmed';
      throw isOpen ? new Error(`${failure.message}；${ifDone[mode]}`) : failure;
    });
    navigate('/login', { replace: true, state: { ...route, notice: doneNotices[mode] } });
  }

  return { method, running, fault, notice, isWarning: notice === route.warning, resendAt, chooseMethod, sendCode, submit };
}

function fieldOf(form: HTMLFormElement, name?: CredentialField): HTMLElement | null {
  const field = form.elements.namedItem(name ?? '');
  return field instanceof HTMLElement ? field : null;
}
