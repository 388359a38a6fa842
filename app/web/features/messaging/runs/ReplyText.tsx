import { useEffect, useState } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

let RichText: typeof import('#web/shared/ui/MarkdownText.tsx').default | undefined;

/** An agent's reply as rich text; plain while the module for it is fetched, and when it cannot be. */
export function ReplyText({ text }: { readonly text: string }) {
  const translate = useTranslate();
  const [, setFetched] = useState(false);
  useEffect(() => {
    if (RichText) return;
    import('#web/shared/ui/MarkdownText.tsx').then(
      (module) => {
        RichText = module.default;
        setFetched(true);
      },
      () => undefined,
    );
  }, []);
  return RichText ? <RichText text={text} inPlaceOfPictures={translate('图片')} /> : <p>{text}</p>;
}
