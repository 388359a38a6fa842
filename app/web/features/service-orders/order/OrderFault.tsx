import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';

/** What went wrong, beside what the user tried. Empty for nothing. */
export function OrderFault({ text }: { readonly text: string }) {
  const translate = useTranslate();
  return <Notice tone="error" text={text && `${translate(text)}${translate('；请核对最新状态后重试，填写内容已保留。')}`} />;
}
