import { useCallback, useSyncExternalStore } from 'react';
import { type DisplayLanguage, languageKey, readDisplayLanguage } from './storedLanguage.ts';

const changedEvent = 'telvaro-language-changed';

let current: DisplayLanguage = 'zh-CN';
let chosen: DisplayLanguage = current;
/** Loaded when English is first shown: most windows never need it. */
let english: ReadonlyMap<string, string> | undefined;

/** Awaited before the first paint, so that an English window never shows Chinese first. */
export const restoreDisplayLanguage = () => show(readDisplayLanguage());

export function setDisplayLanguage(language: DisplayLanguage): Promise<void> {
  try {
    localStorage.setItem(languageKey, language);
  } catch {
    // The switch still holds in this window.
  }
  return show(language);
}

export const useDisplayLanguage = () => useSyncExternalStore(subscribe, () => current);

/** The English phrase for exactly this text, where there is one. Screens take `useTranslate`, which draws them again on a change. */
export const translate = (text: string, language = current) => (language === 'en' && english?.get(text)) || text;

export function useTranslate() {
  const language = useDisplayLanguage();
  return useCallback((text: string) => translate(text, language), [language]);
}

/** A language becomes current together with its phrases: no screen is ever half translated. */
async function show(language: DisplayLanguage): Promise<void> {
  chosen = language;
  if (language === 'en' && !english) {
    try {
      english = (await import('./enPhrases.ts')).enPhrases;
    } catch {
      // Offline, say. The window keeps its language and takes up the stored one at its next start.
      return;
    }
  }
  if (language !== chosen || language === current) return;
  current = language;
  document.documentElement.lang = language;
  window.dispatchEvent(new Event(changedEvent));
}

function subscribe(redraw: () => void) {
  const followOtherWindows = (event: StorageEvent) => {
    if (event.key === languageKey || event.key === null) show(readDisplayLanguage());
  };
  window.addEventListener(changedEvent, redraw);
  window.addEventListener('storage', followOtherWindows);
  return () => {
    window.removeEventListener(changedEvent, redraw);
    window.removeEventListener('storage', followOtherWindows);
  };
}
