import { useEffect } from 'react';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

/** If a pasted text is too long for a field, the browser cuts it without a word. This tells the user that its end is missing. */
export function PasteWatch() {
  const translate = useTranslate();
  useEffect(() => {
    const tell = ({ target, clipboardData, defaultPrevented }: ClipboardEvent) => {
      const isField = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement;
      // Some fields handle the paste themselves, and take only what they need.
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
