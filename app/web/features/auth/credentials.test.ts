import { expect, test } from 'vitest';
import { type Credentials, findFault, type LoginMethod, type SignInMode } from './credentials.ts';

const sound: Credentials = {
  mobile: '13800138000',
  code: '123456',
  password: 'Abcdefg1',
  confirmation: 'Abcdefg1',
  inviteCode: '',
  agreement: 'on',
};
const weak = '密码需为 8–64 位，包含大写字母、小写字母、数字、符号中的至少三类，且不能包含空格';
const bothPasswords = (password: string) => ({ password, confirmation: password });

test.each<[SignInMode, LoginMethod, Partial<Credentials>, string | undefined]>([
  ['login', 'password', { mobile: '23800138000' }, '请输入正确的 11 位手机号'],
  ['login', 'password', { password: '' }, '请输入账户密码'],
  ['login', 'password', { password: 'old and simple', code: '' }, undefined],
  ['login', 'sms', { code: '12345' }, '请输入 6 位短信验证码'],
  ['login', 'sms', { password: '' }, undefined],
  ['register', 'password', { code: '', ...bothPasswords('') }, '请输入账户密码'],
  ['register', 'password', bothPasswords('Abcdefg1'), undefined],
  ['register', 'password', bothPasswords('abcdefg1'), weak],
  ['register', 'password', bothPasswords('Abcdef 1'), weak],
  ['register', 'password', bothPasswords('密码Abcdefg1'), weak],
  ['register', 'password', bothPasswords('Abcde1!'), weak],
  ['register', 'password', { confirmation: 'Abcdefg2', agreement: '' }, '两次输入的密码不一致'],
  ['register', 'password', { agreement: '', inviteCode: 'x' }, '请先阅读并同意用户服务协议和隐私政策'],
  ['register', 'password', { inviteCode: 'ab-123' }, '邀请码需为 6 位字母或数字'],
  ['register', 'password', { inviteCode: 'ab1234' }, undefined],
  ['reset', 'password', { agreement: '', inviteCode: 'x' }, undefined],
])('%s by %s with %j: %s', (mode, method, typed, text) => {
  expect(findFault({ ...sound, ...typed }, mode, method)?.text).toBe(text);
});
