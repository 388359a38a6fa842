import { expect, test } from 'vitest';
import { protocolRoute, protocolRouteFromArgv } from './deepLinks.ts';

test.each([
  ['telvaro://open', '/messages'],
  ['telvaro://open/', '/messages'],
  ['telvaro://open/tasks', '/tasks'],
  ['TELVARO://open/profile', '/profile'],
  ['telvaro://open/settings', undefined],
  ['telvaro://open/tasks/1', undefined],
  ['telvaro://open/tasks?id=1', undefined],
  ['telvaro://open/tasks#top', undefined],
  ['telvaro://open:80/tasks', undefined],
  ['telvaro://user:secret@open/tasks', undefined],
  ['telvaro://run/tasks', undefined],
  ['https://open/tasks', undefined],
  ['telvaro://open/tasks ', undefined],
  ['telvaro://open\\tasks', undefined],
  [`telvaro://open/${'a'.repeat(2048)}`, undefined],
  ['--smoke-test', undefined],
  [undefined, undefined],
])('%s opens %s', (value, route) => {
  expect(protocolRoute(value)).toBe(route);
});

test('the first valid address of a command line counts', () => {
  expect(protocolRouteFromArgv(['--flag', 'telvaro://open/settings', 'telvaro://open/agents', 'telvaro://open/tasks'])).toBe('/agents');
  expect(protocolRouteFromArgv(['.'])).toBeUndefined();
});
