/*
 * Checks the display language against the real module and the test window's localStorage. The
 * chosen language lives in module variables as well as in storage, so it outlasts a test and is
 * put back to Chinese after each one. Two tests need a module that has loaded no phrases yet and
 * import a fresh copy for that. The page tests look for the English heading asynchronously,
 * because the first switch to English waits for the phrases to load.
 */
import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, test, vi } from 'vitest';
import { setDisplayLanguage, translate, useTranslate } from './displayLanguage.ts';
import { LanguageSelect } from './LanguageSelect.tsx';
import { readDisplayLanguage } from './storedLanguage.ts';

const storeKey = 'telvaro-display-language';

/**
 * One text with an English phrase, one without, and an uncontrolled field whose content lives only
 * in the DOM.
 */
function Page() {
  const text = useTranslate();
  return (
    <main>
      <h1>{text('个人中心')}</h1>
      <p>{text('账户概览')}</p>
      <textarea aria-label="draft" />
      <LanguageSelect />
    </main>
  );
}

afterEach(() => setDisplayLanguage('zh-CN'));

// Only the exact value "en" counts; other cases or regional forms fall back to Chinese.
test.each([
  ['en', 'en'],
  ['EN', 'zh-CN'],
  ['en-US', 'zh-CN'],
  ['fr', 'zh-CN'],
])('the stored language %j reads as %s', (stored, language) => {
  localStorage.setItem(storeKey, stored);
  expect(readDisplayLanguage()).toBe(language);
});

test('a phrase is translated only as a whole', async () => {
  // The second text misses for its trailing blank, the third has no phrase, and the last would
  // find an inherited member if the phrases were a plain object and not a Map.
  const texts = ['能力市场', '能力市场 ', '账户概览', 'constructor'];
  expect(texts.map((text) => translate(text))).toEqual(texts);
  await setDisplayLanguage('en');
  expect(texts.map((text) => translate(text))).toEqual(['Skills market', ...texts.slice(1)]);
});

test('a choice redraws the page around what was typed', async () => {
  const user = userEvent.setup();
  render(<Page />);
  await user.type(screen.getByLabelText('draft'), '写到一半');
  await user.selectOptions(screen.getByLabelText('显示语言'), 'English');

  await screen.findByRole('heading', { name: 'My account' });
  expect(screen.getByText('账户概览')).toBeTruthy();
  expect(screen.getByLabelText<HTMLSelectElement>('Display language').value).toBe('en');
  // The typed text survives because the switch renders the same elements again and does not mount
  // new ones.
  expect(screen.getByLabelText<HTMLTextAreaElement>('draft').value).toBe('写到一半');
  expect([document.documentElement.lang, localStorage.getItem(storeKey)]).toEqual(['en', 'en']);
});

test('a choice made in another window arrives here', async () => {
  render(<Page />);
  // Browsers send storage events only to the other windows, so the event is made by hand here.
  const changeElsewhere = (key: string | null) => act(() => window.dispatchEvent(new StorageEvent('storage', { key })));

  localStorage.setItem(storeKey, 'en');
  // The store already says "en", but an event for another key must not make the window read it.
  changeElsewhere('another-key');
  expect(document.documentElement.lang).toBe('zh-CN');
  changeElsewhere(storeKey);
  await screen.findByRole('heading', { name: 'My account' });

  // Clearing the store is reported with a null key, and the missing value then reads as Chinese.
  localStorage.clear();
  changeElsewhere(null);
  await screen.findByRole('heading', { name: '个人中心' });
});

test('a store that refuses the choice does not prevent it', async () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('refused');
  });
  await setDisplayLanguage('en');
  expect(translate('返回')).toBe('Back');
});

test('the last choice holds while the phrases are still loading', async () => {
  vi.resetModules();
  const fresh = await import('./displayLanguage.ts');
  // The first call waits for the phrases while the second makes Chinese the latest choice. When
  // the first resumes, it sees that its language is no longer the chosen one and changes nothing.
  await Promise.all([fresh.setDisplayLanguage('en'), fresh.setDisplayLanguage('zh-CN')]);
  expect([fresh.translate('返回'), readDisplayLanguage()]).toEqual(['返回', 'zh-CN']);
});

test('a window whose phrases cannot be loaded starts in Chinese', async () => {
  // Without the reset, phrases loaded by an earlier test would be used and the failing import
  // never tried.
  vi.resetModules();
  vi.doMock('./enPhrases.ts', () => Promise.reject(new Error('offline')));
  const fresh = await import('./displayLanguage.ts');
  localStorage.setItem(storeKey, 'en');
  await fresh.restoreDisplayLanguage();
  expect([fresh.translate('返回'), document.documentElement.lang]).toEqual(['返回', 'zh-CN']);
  vi.doUnmock('./enPhrases.ts');
});
