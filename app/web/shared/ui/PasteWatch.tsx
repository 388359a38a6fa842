import { useEffect } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { showToast } from '#web/shared/telling/toasts.ts';

/** A browser drops what a field has no room for without a word. Whoever pastes a text learns here that its end is missing. */
export function PasteWatch() {
  const translate = useTranslate();
  useEffect(() => {
    const tell = ({ target, clipboardData, defaultPrevented }: ClipboardEvent) => {
      const isField = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement;
      // Some fields take out of a copied text what they need.
      if (!isField || target.maxLength < 0 || defaultPrevented) return;
      const pasted = clipboardData?.getData('text').replaceAll('\r\n', '\n') ?? '';
      const { value, selectionStart, selectionEnd, maxLength } = target;
      const excess = value.length - ((selectionEnd ?? 0) - (selectionStart ?? 0)) + pasted.length - maxLength;
      if (excess > 0)
        showToast(
          `${translate('这里最多')} ${maxLength} ${translate('字，粘贴的内容末尾有')} ${excess} ${translate('字没有放入。')}`,
          'warning',
        );
    };
    document.addEventListener('paste', tell);
    return () => document.removeEventListener('paste', tell);
  }, [translate]);
  return null;
}
