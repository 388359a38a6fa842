import { type ComponentProps, useEffect, useState } from 'react';

let loaded: typeof import('./MarkdownText.tsx').default | undefined;

/** Text with Markdown in it, as rich text; plain while the module for it is fetched, and when it cannot be. */
export function RichText(props: ComponentProps<NonNullable<typeof loaded>>) {
  const [MarkdownText, setMarkdownText] = useState(() => loaded);
  useEffect(() => {
    import('./MarkdownText.tsx').then(
      (module) => {
        loaded = module.default;
        setMarkdownText(() => loaded);
      },
      () => undefined,
    );
  }, []);
  return MarkdownText ? <MarkdownText {...props} /> : <p className="tv-prose tv-lines">{props.text}</p>;
}
