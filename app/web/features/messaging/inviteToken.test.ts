import { expect, test } from 'vitest';
import { extractInviteToken, findInviteToken } from './inviteToken.ts';

const token = 'Ab3'.repeat(13);

test.each([
  ['alone', ` ${token}\n`, token, token],
  ['in a link', `https://telvaro.test/join?from=app&token=${token}&v=1`, token, token],
  ['beside another long value', `https://telvaro.test/join?trace=${'7c'.repeat(20)}&inviteToken=${token}`, token, token],
  ['in a link before words', `https://telvaro.test/join?token=${token} join us`, token, token],
  ['among words', `join us with ${token} today`, token, token],
  ['broken over two lines', `口令：${token.slice(0, 20)}\n${token.slice(20)}`, token, token],
  ['that is too short', 'a'.repeat(31), '', ''],
  ['that is too long', 'a'.repeat(300), '', 'a'.repeat(256)],
  ['that is absent', '', '', ''],
])('a token %s', (_where, text, standing, extracted) => {
  expect([findInviteToken(text), extractInviteToken(text)]).toEqual([standing, extracted]);
});
