import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { readLaunch } from './launch.ts';
import { ORIGIN } from './serviceOrigin.ts';

test.each([
  ['http://127.0.0.1:5173/start', false, 'http://127.0.0.1:5173'],
  ['http://localhost:5173', false, 'http://localhost:5173'],
  ['https://127.0.0.1:5173', false, ORIGIN],
  ['http://192.168.1.5:5173', false, ORIGIN],
  ['http://localhost.example', false, ORIGIN],
  ['5173', false, ORIGIN],
  ['http://127.0.0.1:5173', true, ORIGIN],
])('developer address %s, packaged %s: pages of %s', (address, packaged, origin) => {
  const launch = readLaunch([], packaged, { TELVARO_DEV_URL: address, TELVARO_DEV_SKIP_CONNECTOR: '1' });
  expect(launch.origin).toBe(origin);
  expect(launch.skipConnector).toBe(origin !== ORIGIN);
});

test.each([
  [[], { path: '/messages', selfCheck: undefined, inspect: false, userData: undefined }],
  [['.', 'telvaro://open/tasks'], { path: '/tasks', userData: undefined }],
  [['--smoke-test', 'telvaro://open/tasks'], { path: '/tasks', selfCheck: 'smoke-test', userData: resolve('checks') }],
  [['--smoke-media', 'telvaro://open/tasks'], { path: '/capabilities', selfCheck: 'smoke-media' }],
  [['--smoke-altcha'], { path: '/messages', selfCheck: 'smoke-altcha' }],
  [['--inspect-media'], { path: '/capabilities', selfCheck: undefined, inspect: true, userData: resolve('checks') }],
])('command line %j', (commandLine, expected) => {
  expect(readLaunch(commandLine, true, { TELVARO_SMOKE_DIR: 'checks' })).toMatchObject(expected);
});
