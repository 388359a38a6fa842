import { expect, test } from 'vitest';
import { hideProxyLogin, restoreProxyLogin } from './hideProxyLogin.ts';

test.each([
  ['http://linmu:secret@127.0.0.1:7890', 'http://***@127.0.0.1:7890'],
  ['socks5://linmu:p@ss/word@127.0.0.1', 'socks5://***@127.0.0.1'],
  ['linmu:secret@127.0.0.1:7890', '***@127.0.0.1:7890'],
  ['http://127.0.0.1:7890', 'http://127.0.0.1:7890'],
])('%s is shown as %s and sent as it was', (address, shown) => {
  expect(hideProxyLogin(address)).toBe(shown);
  expect(restoreProxyLogin(shown, address)).toBe(address);
});

test('a login is hidden wherever the address stands in a text, and a new one is sent as typed', () => {
  expect(hideProxyLogin('代理 http://a:b@h:1 和 http://c@h:2 没有响应')).toBe('代理 http://***@h:1 和 http://***@h:2 没有响应');
  expect(restoreProxyLogin('http://new:$&@h:1', 'http://old:x@h:1')).toBe('http://new:$&@h:1');
  expect(restoreProxyLogin('http://***@h:2', 'http://a:$&@h:1')).toBe('http://a:$&@h:2');
});
