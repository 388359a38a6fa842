/*
 * Covers how an appearance is read, stored, painted and saved to the account. The tests look at
 * the outcome where the rest of the app would: in `readAppearance`, in the data attributes and
 * inline style of the root element, and in the change event. The storage key holds the user id, so
 * signing in as someone else switches the record that is read. The last group puts spies in place
 * of the two settings calls and follows `saveDisplayMode` through success, refusal and
 * interruption.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { userApi } from '#web/shared/account/userApi.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import {
  type Appearance,
  appearanceChangedEvent,
  appearanceFromSettings,
  applyAppearance,
  followOtherWindows,
  readAppearance,
  storeAppearance,
} from './appearance.ts';
import { saveDisplayMode } from './saveDisplayMode.ts';

const page = document.documentElement;
const signIn = (userId: string) => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });

// `applyAppearance` writes its variables into the inline style of the root element, so dropping
// that attribute clears them all at once.
afterEach(() => page.removeAttribute('style'));

// Id and mode fall back separately: '{"id":"04"}' keeps 04 and gains the light mode. The text
// 'null' parses well, but reading `id` from it throws, so it ends in the same catch as broken
// text.
test.each([
  ['nothing', null, { id: '11', mode: 'light' }],
  ['unknown words', '{"id":"12","mode":"auto"}', { id: '11', mode: 'light' }],
  ['half a record', '{"id":"04"}', { id: '04', mode: 'light' }],
  ['no record', 'null', { id: '11', mode: 'light' }],
  ['broken text', '{"id":', { id: '11', mode: 'light' }],
])('a store that holds %s gives a whole appearance', (_name, stored, appearance) => {
  if (stored !== null) localStorage.setItem('telvaro-ui-appearance-v1:guest', stored);
  expect(readAppearance()).toEqual(appearance);
});

test('each account keeps its own appearance', () => {
  storeAppearance({ id: '02', mode: 'dark' });
  signIn('7');
  storeAppearance({ id: '05', mode: 'light' });
  signIn('8');
  expect(readAppearance().id).toBe('11');
  signIn('7');
  expect(readAppearance().id).toBe('05');
});

// The setting `theme` holds the mode, while `dataset.theme` holds the palette id. As '00' is no
// palette, 11 takes its place.
test('the settings of the account are stored, painted and announced', () => {
  const changed = vi.fn();
  window.addEventListener(appearanceChangedEvent, changed, { once: true });
  appearanceFromSettings({ paletteId: '00', theme: 'dark' });
  expect(readAppearance()).toEqual({ id: '11', mode: 'dark' });
  expect(page.dataset).toMatchObject({ theme: '11', mode: 'dark' });
  expect(changed).toHaveBeenCalledOnce();
});

test('what the account chooses in another window is painted here too', () => {
  signIn('7');
  onTestFinished(followOtherWindows());
  const changed = vi.fn();
  window.addEventListener(appearanceChangedEvent, changed, { once: true });
  const key = 'telvaro-ui-appearance-v1:7';
  localStorage.setItem(key, '{"id":"04","mode":"dark"}');
  // A browser sends this event only to the other windows, so the write above stays unheard here
  // and the test has to send the event itself.
  window.dispatchEvent(new StorageEvent('storage', { key }));
  expect(page.dataset).toMatchObject({ theme: '04', mode: 'dark' });
  expect(changed).toHaveBeenCalledOnce();
});

// The rows pick the exceptions. In the dark, 01 mixes its action colour into the own message, but
// 05 keeps its full pink. The filter of 07 differs from its action colour and so gets light ink,
// whereas in 01 both are equal and the ink stays white.
test.each<[Appearance, Record<string, string>]>([
  [
    { id: '01', mode: 'dark' },
    { '--own-fill': 'color-mix(in srgb, #F0382B 22%, #131d33)', '--filter-ink': '#FFFFFF' },
  ],
  [
    { id: '05', mode: 'dark' },
    { '--own-fill': '#FC4C79', '--chat-heading-fill': '#0d1323' },
  ],
  [
    { id: '07', mode: 'dark' },
    { '--filter-fill': '#1a2540', '--filter-ink': '#f1f5f9' },
  ],
  [
    { id: '10', mode: 'light' },
    { '--chat-heading-fill': '#0B7E9E', '--sidebar-texture': 'url("/assets/design/peacock/sidebar-texture.png")' },
  ],
  [
    { id: '11', mode: 'light' },
    { '--canvas': '#f5f7fc', '--sidebar-texture': 'url("/assets/design/sidebar-texture.png")' },
  ],
])('%o paints its own colours', (appearance, colours) => {
  applyAppearance(appearance);
  // The name is compared along with the value so that a failure tells which variable is wrong.
  for (const [name, value] of Object.entries(colours)) expect([name, page.style.getPropertyValue(name)]).toEqual([name, value]);
});

test('the page follows the system until another mode is applied', () => {
  // One object answers every `matchMedia` call, so a painter that kept it sees the changed
  // `matches`.
  const system = Object.assign(new EventTarget(), { matches: false });
  vi.stubGlobal('matchMedia', () => system);
  const turnDark = () => {
    system.matches = true;
    system.dispatchEvent(new Event('change'));
    return page.dataset.mode;
  };
  applyAppearance({ id: '11', mode: 'system' });
  // The list is evaluated from left to right: the first mode is read before the system turns dark.
  expect([page.dataset.mode, turnDark()]).toEqual(['light', 'dark']);
  applyAppearance({ id: '11', mode: 'light' });
  // The system is dark by now and reports a change again, but applying a fixed mode has removed
  // the earlier listener.
  expect(turnDark()).toBe('light');
  vi.unstubAllGlobals();
});

describe('a display mode', () => {
  const saved = vi.fn<() => Promise<unknown>>();

  beforeEach(() => {
    saved.mockReset().mockResolvedValue({});
    vi.spyOn(userApi, 'saveSettings').mockImplementation(saved);
    // The account always reports dark, so a request for dark is confirmed and one for light is
    // not.
    vi.spyOn(userApi, 'getSettings').mockResolvedValue({ theme: 'dark' });
    storeAppearance({ id: '03', mode: 'light' });
  });

  test('is kept here alone when nobody is signed in', async () => {
    await saveDisplayMode('dark', false);
    expect(readAppearance()).toEqual({ id: '03', mode: 'dark' });
    expect(saved).not.toHaveBeenCalled();
  });

  test('counts only when the account gives it back', async () => {
    await expect(saveDisplayMode('light', true)).rejects.toThrow('显示模式未保存，请重试');
    expect(readAppearance().mode).toBe('light');
    await saveDisplayMode('dark', true);
    expect(readAppearance()).toEqual({ id: '03', mode: 'dark' });
  });

  // Sending fails, yet the settings read back say dark, which is what was asked for.
  test('that the account has taken holds, though the answer was lost', async () => {
    saved.mockRejectedValue(new TypeError('Failed to fetch'));
    await saveDisplayMode('dark', true);
    expect(readAppearance().mode).toBe('dark');
  });

  test.each([
    ['a newer choice', () => storeAppearance({ id: '06', mode: 'light' }), 'saved'],
    ['a newer choice', () => storeAppearance({ id: '06', mode: 'light' }), 'refused'],
    ['another account', () => signIn('8'), 'saved'],
    ['another account', () => signIn('8'), 'refused'],
  ])('gives way to %s without a word', async (_name, change, outcome) => {
    // The change happens while the request is under way, after `saveDisplayMode` has noted the
    // user and the revision. Whichever way the request ends, dark must not be stored over what
    // came in between.
    saved.mockImplementation(async () => {
      change();
      if (outcome === 'refused') throw new Error('服务繁忙');
    });
    await saveDisplayMode('dark', true);
    expect(readAppearance().mode).toBe('light');
  });
});
