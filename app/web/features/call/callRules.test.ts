import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { admittedRelay, callDurationText, callStatusLabel, isRelayCredential, isRelayUserName } from './callRules.ts';
import { useCallElapsed } from './useCallElapsed.ts';

test('a call is described in words and minutes', () => {
  expect(['CANCELED', 'missed', 'parked', ''].map(callStatusLabel)).toEqual(['已取消', '未接听', 'parked', '未知']);
  expect([undefined, 0, Number.NaN, 5, 75, 3_600].map(callDurationText)).toEqual(['', '', '', '0:05', '1:15', '60:00']);
});

test('the clock of a call runs while it lasts', () => {
  vi.useFakeTimers();
  const { result, rerender, unmount } = renderHook(useCallElapsed, { initialProps: 0 });
  expect(result.current).toBe('');
  rerender(Date.now());
  expect(result.current).toBe('');
  act(() => vi.advanceTimersByTime(65_000));
  expect(result.current).toBe('1:05');
  unmount();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test.each([
  [' TURNS:Relay.Telvaro.CN:5349?Transport=TCP ', 'turns:relay.telvaro.cn:5349?transport=tcp'],
  ['turns:[2001:db8::1]:443?transport=tcp', 'turns:[2001:db8::1]:443?transport=tcp'],
  ['turn:relay.telvaro.cn:5349?transport=tcp', undefined],
  ['turns:relay.telvaro.cn:5349?transport=udp', undefined],
  ['turns:relay.telvaro.cn:0?transport=tcp', undefined],
  ['turns:relay.telvaro.cn:65536?transport=tcp', undefined],
  ['turns:me@relay.telvaro.cn:5349?transport=tcp', undefined],
  ['turns:relay..cn:5349?transport=tcp', undefined],
  ['turns:turn.cloudflare.com:5349?transport=tcp', undefined],
  [undefined, undefined],
])('the relay %j', (address, admitted) => {
  expect(admittedRelay(address)).toBe(admitted);
});

test('a relay is entered with a credential of the right form and age', () => {
  expect([`${'a+/9'.repeat(7)}`, `${'a'.repeat(27)}=`].map(isRelayCredential)).toEqual([false, true]);
  const names = ['1700000000:0:7', '1700000001:0:7', '1700000000:0:0', '1700000000:7', '1700000000:99999999999999999:7'];
  expect(names.map((name) => isRelayUserName(name, 1_700_000_000))).toEqual([true, false, false, false, false]);
});
