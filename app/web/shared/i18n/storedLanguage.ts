/**
 * Reads the stored language, taking a missing or unknown value, or a store that throws, as
 * Chinese.
 */
export type DisplayLanguage = 'zh-CN' | 'en';

export const languageKey = 'telvaro-display-language';

export function readDisplayLanguage(): DisplayLanguage {
  try {
    return localStorage.getItem(languageKey) === 'en' ? 'en' : 'zh-CN';
  } catch {
    return 'zh-CN';
  }
}
