import type { FormFault } from './useFormCalls.ts';

export type SignInMode = 'login' | 'register' | 'reset';
export type LoginMethod = 'password' | 'sms' | 'wechat';

export interface Credentials {
  readonly mobile: string;
  readonly code: string;
  readonly password: string;
  readonly confirmation: string;
  readonly inviteCode: string;
  readonly agreement: string;
}

export type CredentialField = keyof Credentials;

const fieldsByPurpose = {
  password: ['mobile', 'password'],
  sms: ['mobile', 'code'],
  wechat: ['mobile'],
  register: ['mobile', 'code', 'password', 'confirmation', 'inviteCode', 'agreement'],
  reset: ['mobile', 'code', 'password', 'confirmation'],
} as const satisfies Record<string, readonly CredentialField[]>;

/** What is asked for, from top to bottom. */
export const fieldsFor = (mode: SignInMode, method: LoginMethod): readonly CredentialField[] =>
  fieldsByPurpose[mode === 'login' ? method : mode];

interface Rule {
  readonly field: CredentialField;
  readonly holds: (credentials: Credentials) => boolean;
  readonly text: string;
}

const rules: readonly Rule[] = [
  { field: 'mobile', holds: ({ mobile }) => /^1\d{10}$/.test(mobile), text: '请输入正确的 11 位手机号' },
  { field: 'password', holds: ({ password }) => password !== '', text: '请输入账户密码' },
  { field: 'code', holds: ({ code }) => /^\d{6}$/.test(code), text: '请输入 6 位短信验证码' },
];

/** For a password that is new. One that exists is the service's to judge. */
const newAccountRules: readonly Rule[] = [
  {
    field: 'password',
    holds: ({ password }) => isStrongPassword(password),
    text: '密码需为 8–64 位，包含大写字母、小写字母、数字、符号中的至少三类，且不能包含空格',
  },
  { field: 'confirmation', holds: ({ password, confirmation }) => confirmation === password, text: '两次输入的密码不一致' },
  { field: 'agreement', holds: ({ agreement }) => agreement !== '', text: '请先阅读并同意用户服务协议和隐私政策' },
  { field: 'inviteCode', holds: ({ inviteCode }) => /^([A-Za-z\d]{6})?$/.test(inviteCode), text: '邀请码需为 6 位字母或数字' },
];

/** The first thing that keeps these from being sent. */
export function findFault(credentials: Credentials, mode: SignInMode, method: LoginMethod): FormFault<CredentialField> | undefined {
  const asked = fieldsFor(mode, method);
  const checked = mode === 'login' ? rules : [...rules, ...newAccountRules];
  return checked.find(({ field, holds }) => asked.includes(field) && !holds(credentials));
}

/** What is typed, as the browser or its password manager has filled it in. */
export function readCredentials(form: HTMLFormElement): Credentials {
  const data = new FormData(form);
  const secret = (name: CredentialField) => String(data.get(name) ?? '');
  // A Chinese input method may type digits and letters in full width, and many type a number in groups.
  const text = (name: CredentialField) => secret(name).normalize('NFKC').replace(/[\s-]/g, '');
  return {
    mobile: text('mobile').replace(/^\+?86(?=\d{11}$)/, ''),
    code: text('code'),
    password: secret('password'),
    confirmation: secret('confirmation'),
    inviteCode: text('inviteCode'),
    agreement: secret('agreement'),
  };
}

const characterClasses = [/[A-Z]/, /[a-z]/, /\d/, /[^A-Za-z\d]/];

const isStrongPassword = (password: string) =>
  /^[!-~]{8,64}$/.test(password) && characterClasses.filter((present) => present.test(password)).length >= 3;
