import { type ClipboardEvent, type ComponentProps, type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { toMainlandMobile } from '#web/shared/format/mainlandMobile.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { type CredentialField, fieldsFor, type SignInMode } from './credentials.ts';
import type { useSignInForm } from './useSignInForm.ts';
import './CredentialsForm.css';

interface CredentialsFormProps {
  readonly mode: SignInMode;
  readonly form: ReturnType<typeof useSignInForm>;
  /** The buttons that open the agreements. */
  readonly agreements: ReactNode;
}

type InputLook = Pick<FieldProps, 'label' | 'hint' | 'type' | 'inputMode' | 'length' | 'autoComplete' | 'placeholder'>;

/** A new password has no longest length here: the field would cut it unseen, and the user would know another one than the service. */
const inputs: Record<Exclude<CredentialField, 'agreement'> | 'newPassword', InputLook> = {
  mobile: { label: '手机号', type: 'tel', length: 11, autoComplete: 'username', placeholder: '请输入手机号' },
  code: { label: '短信验证码', inputMode: 'numeric', length: 6, autoComplete: 'one-time-code', placeholder: '请输入验证码' },
  password: { label: '密码', type: 'password', autoComplete: 'current-password', placeholder: '请输入密码' },
  newPassword: {
    label: '新密码',
    type: 'password',
    autoComplete: 'new-password',
    placeholder: '请设置 8–64 位密码',
    hint: '8–64 位，包含大写字母、小写字母、数字、符号中的至少三类。',
  },
  confirmation: { label: '确认密码', type: 'password', autoComplete: 'new-password', placeholder: '请再次输入新密码' },
  inviteCode: { label: '邀请码（选填）', length: 6, autoComplete: 'off', placeholder: '请输入邀请码' },
};

const submitTexts: Record<SignInMode, string> = { login: '登录工作台', register: '注册账号', reset: '重置密码' };

export function CredentialsForm({ mode, form, agreements }: CredentialsFormProps) {
  const { method, running, fault } = form;
  const element = useRef<HTMLFormElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever is led here from another way to sign in begins here too.
  useEffect(() => focusWhenIdle(firstEmptyField(element.current)), [method]);
  return (
    // While a code is scanned the form waits out of sight, with the number that was typed into it.
    <form ref={element} className="login-form" hidden={method === 'wechat'} onSubmit={form.submit} noValidate>
      {fieldsFor(mode, method).map((name) => {
        const text = fault?.field === name ? fault.text : undefined;
        if (name === 'agreement') return <AgreementField key={name} links={agreements} fault={text} />;
        const look = inputs[name === 'password' && mode !== 'login' ? 'newPassword' : name];
        return (
          <Field key={name} name={name} fault={text} {...look}>
            {name === 'code' && <SendCodeButton form={form} />}
          </Field>
        );
      })}
      {fault && !fault.field && <Fault text={fault.text} />}
      <CommandButton
        look="is-primary is-large is-block login-submit"
        text={submitTexts[mode]}
        busyText="正在提交"
        isBusy={running === 'submit'}
        disabled={Boolean(running)}
        track="pages/LoginPage.submit"
      />
    </form>
  );
}

const firstEmptyField = (form: HTMLFormElement | null) => form?.querySelector<HTMLInputElement>('input:placeholder-shown');

interface FieldProps extends ComponentProps<'input'> {
  readonly label: string;
  /** How many characters count. */
  readonly length?: number;
  readonly hint?: string | undefined;
  readonly fault: string | undefined;
}

function Field({ label, length, hint, fault, name, placeholder, children, ...input }: FieldProps) {
  const translate = useTranslate();
  const id = useId();
  return (
    <div className="tv-field">
      <label className="tv-label" htmlFor={id}>
        {translate(label)}
      </label>
      <div className="login-control">
        <input
          {...input}
          ref={name === 'mobile' ? keepNumber : undefined}
          id={id}
          name={name}
          maxLength={length && length + roomForGaps}
          className="tv-input is-large"
          placeholder={placeholder && translate(placeholder)}
          aria-invalid={Boolean(fault)}
          aria-describedby={`${id}-hint ${id}-fault`}
          data-track={`pages/LoginPage.${name}`}
          onPaste={length ? (event) => pasteNumber(event, length) : undefined}
        />
        {children}
      </div>
      {hint && (
        <p className="tv-hint" id={`${id}-hint`}>
          {translate(hint)}
        </p>
      )}
      {fault && <Fault id={`${id}-fault`} text={fault} />}
    </div>
  );
}

/** A number may be typed with its country, blanks and dashes. */
const roomForGaps = 6;

let typedNumber = { text: '', isCurrent: () => true };

/** The number goes with the user from one form of the page to the next, and no further than the sign-in. */
function keepNumber(input: HTMLInputElement): () => void {
  if (typedNumber.isCurrent()) input.value = typedNumber.text;
  return () => {
    typedNumber = { text: input.value, isCurrent: captureSession() };
  };
}

/** Copied numbers have marks around them that nobody sees. */
function pasteNumber(event: ClipboardEvent<HTMLInputElement>, length: number): void {
  const { currentTarget: input, clipboardData } = event;
  event.preventDefault();
  const copied = clipboardData.getData('text');
  const text = input.name === 'mobile' ? toMainlandMobile(copied) : copied.replace(/\s/g, '');
  const [start, end] = [input.selectionStart ?? 0, input.selectionEnd ?? 0];
  const kept = `${input.value.slice(0, start)}${input.value.slice(end)}`.replace(/\s/g, '');
  input.setRangeText(text.slice(0, Math.max(0, length - kept.length)), start, end, 'end');
}

function AgreementField({ links, fault }: { readonly links: ReactNode; readonly fault: string | undefined }) {
  const translate = useTranslate();
  return (
    <div>
      <div className="login-agreement">
        <label className="tv-check">
          <input type="checkbox" name="agreement" aria-invalid={Boolean(fault)} data-track="pages/LoginPage.agreement" />
          <span>{translate('我已阅读并同意')}</span>
        </label>
        {links}
      </div>
      {fault && <Fault text={fault} />}
    </div>
  );
}

const Fault = ({ id, text }: { readonly id?: string; readonly text: string }) => {
  const translate = useTranslate();
  return (
    <p className="tv-error" id={id} role="alert">
      {translate(text)}
    </p>
  );
};

function SendCodeButton({ form: { running, resendAt, sendCode } }: Pick<CredentialsFormProps, 'form'>) {
  const translate = useTranslate();
  const secondsLeft = useSecondsUntil(resendAt);
  const text = secondsLeft > 0 ? `${secondsLeft}${translate(' 秒后重发')}` : translate(running === 'sendCode' ? '发送中' : '获取验证码');
  return (
    <button
      className="tv-button is-large"
      type="button"
      disabled={Boolean(running) || secondsLeft > 0}
      data-track="pages/LoginPage.sendCode"
      onClick={(event) => sendCode(event.currentTarget)}
    >
      {text}
    </button>
  );
}

/** Counts by the clock: a window in the background, while the user reads the code elsewhere, has slower timers. */
function useSecondsUntil(time: number): number {
  const [seconds, setSeconds] = useState(0);
  useLayoutEffect(() => {
    const count = () => {
      const left = Math.max(0, Math.round((time - Date.now()) / 1000));
      setSeconds(left);
      if (left === 0) clearInterval(timer);
    };
    const timer = setInterval(count, 1000);
    count();
    return () => clearInterval(timer);
  }, [time]);
  return seconds;
}
