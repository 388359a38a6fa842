import { type ComponentType, useEffect, useState } from 'react';

let RichText: ComponentType<{ readonly text: string }> | undefined;

/** An agent's reply as rich text; plain while the module for it is fetched, and when it cannot be. */
export function ReplyText({ text }: { readonly text: string }) {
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
  return RichText ? <RichText text={text} /> : <p>{text}</p>;
}
