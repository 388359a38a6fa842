import { type ComponentProps, useEffect, useState } from 'react';

let MarkdownText: typeof import('./MarkdownText.tsx').default | undefined;

/** Text with Markdown in it, as rich text; plain while the module for it is fetched, and when it cannot be. */
export function RichText(props: ComponentProps<NonNullable<typeof MarkdownText>>) {
  const [, setFetched] = useState(false);
  useEffect(() => {
    if (MarkdownText) return;
    import('./MarkdownText.tsx').then(
      (module) => {
        MarkdownText = module.default;
        setFetched(true);
      },
      () => undefined,
    );
  }, []);
  return MarkdownText ? <MarkdownText {...props} /> : <p className="tv-prose tv-lines">{props.text}</p>;
}
