import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { runSelfCheck } from './self-check.ts';
import { ORIGIN } from './serviceOrigin.ts';
import { createTestHost } from './testHost.ts';

vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }));

const connector = {
  service: 'telvaro-local-connector',
  version: 12,
  reused: false,
  port: 5190,
  baseUrl: 'http://127.0.0.1:5190',
  authToken: 'secret',
};
let desktop: ReturnType<typeof createTestHost>;
beforeEach(() => {
  desktop = createTestHost();
});

const readVerdict = () => readFile(join(desktop.host.userData, 'smoke.json'), 'utf8');

const rendered = {
  origin: ORIGIN,
  text: '登录工作台',
  assets: 3,
  connector: { version: 12 },
  agreement: { status: 200, body: { code: 200 } },
  invalidLogin: { status: 200, body: { code: 400 } },
};

test.each([
  ['all is well', {}, [], true],
  ['the sign-in asks for a confirmation', { invalidLogin: { status: 200, body: { code: 428 } } }, [], true],
  ['the page comes from elsewhere', { origin: 'https://elsewhere.example' }, [], false],
  ['no file was loaded', { assets: 0 }, [], false],
  ['the page is empty', { text: '' }, [], false],
  ['the connector is old', { connector: { version: 11 } }, [], false],
  ['the service fails', { agreement: { status: 502, body: { code: 200 } } }, [], false],
  ['the service lets everybody in', { invalidLogin: { status: 200, body: { code: 200 } } }, [], false],
  ['the console has an error', {}, ['TypeError'], false],
])('the check of the services when %s: %s', async (_what, change, errors, passed) => {
  const { host, window } = desktop;
  window.evaluate.mockResolvedValue({ ...rendered, ...change });
  expect(await runSelfCheck('smoke-test', { host, window, connector, errors })).toBe(passed);
  expect(JSON.parse(await readVerdict())).toMatchObject({ passed, errors, health: { version: 12, port: 5190 } });
  expect(await readVerdict()).not.toContain('secret');
});

const loaded = { src: '/a.png', loaded: true };
const missing = { src: '/b.png', loaded: false };
const media = { anonymous: true, placeholders: 0, images: [loaded, loaded, loaded], avatars: [loaded, missing] };

test.each([
  ['all is well', {}, true],
  ['a picture never comes', { images: [loaded, loaded, missing] }, false],
  ['no avatar comes', { avatars: [missing] }, false],
  ['a placeholder stays', { placeholders: 1 }, false],
  ['somebody is signed in', { anonymous: false }, false],
])('the check of the market pictures when %s', async (_what, change, passed) => {
  const { host, window } = desktop;
  window.evaluate.mockResolvedValueOnce({ ...media, images: [] }).mockResolvedValue({ ...media, ...change });
  expect(await runSelfCheck('smoke-media', { host, window, connector, errors: [] })).toBe(passed);
  expect(JSON.parse(await readVerdict())).toMatchObject({ passed, version: '1.2.3', packaged: true });
});

test.each([
  ['is never drawn', () => new Promise<never>(() => {}), 'not drawn within 15 s'],
  ['cannot be drawn', () => Promise.reject(new Error('no display surface')), 'no display surface'],
])('a hidden window that %s keeps the check from nothing but its picture', async (_what, screenshot, said) => {
  const { host, window } = desktop;
  window.evaluate.mockResolvedValue(rendered);
  window.screenshot.mockImplementation(screenshot);
  expect(await runSelfCheck('smoke-test', { host, window, connector, errors: [] })).toBe(true);
  expect(JSON.parse(await readVerdict())).toMatchObject({ passed: true, rendered, pictureError: expect.stringContaining(said) });
});
