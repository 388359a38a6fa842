import { useCallback } from 'react';
import { useDisplayLanguage } from './displayLanguage.ts';

/** A text that brings its own English instead of having a phrase in the dictionary. */
export type Bilingual = readonly [chinese: string, english: string];

export function useBilingual() {
  const language = useDisplayLanguage();
  return useCallback(([chinese, english]: Bilingual) => (language === 'en' ? english : chinese), [language]);
}
