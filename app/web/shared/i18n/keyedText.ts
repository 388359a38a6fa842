/*
 * Translates by key: the key picks the Chinese text, which is itself the key to the English
 * phrase.
 */
import { useCallback } from 'react';
import { useTranslate } from './displayLanguage.ts';
import { zhTexts } from './zhTexts.ts';

export type TextKey = keyof typeof zhTexts;

export function useKeyedText() {
  const translate = useTranslate();
  return useCallback((key: TextKey) => translate(zhTexts[key]), [translate]);
}
