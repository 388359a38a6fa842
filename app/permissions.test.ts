import { expect, test } from 'vitest';
import { isPermitted } from './permissions.ts';
import { ORIGIN } from './serviceOrigin.ts';
import { createTestHost } from './testHost.ts';

test.each([
  ['media', {}, true],
  ['notifications', {}, true],
  ['fullscreen', {}, true],
  ['clipboard-sanitized-write', {}, true],
  ['loopback-network', {}, true],
  ['local-network-access', {}, true],
  ['geolocation', {}, false],
  ['clipboard-read', {}, false],
  ['media', { frameUrl: 'https://elsewhere.example/' }, false],
  ['media', { pageUrl: 'https://elsewhere.example/' }, false],
  ['media', { window: undefined }, false],
])('%s %j: %s', (permission, change, expected) => {
  const { window } = createTestHost();
  const request = { permission, window, pageUrl: `${ORIGIN}/messages`, frameUrl: `${ORIGIN}/`, ...change };
  expect(isPermitted(request, window, ORIGIN)).toBe(expected);
});
