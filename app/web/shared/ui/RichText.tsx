import { type ComponentProps, useEffect, useState } from 'react';
import './RichText.css';

type RichTextProps = ComponentProps<typeof import('./MarkdownText.tsx').default>;

/** Set once the module has arrived. */
let loaded: typeof import('./MarkdownText.tsx').default | undefined;

/** The characters of Markdown. A text without them looks the same with and without the module. */
const marks = /[*_`#>|[\]~]|^\s*(?:[-+]|\d+[.)])\s/m;

/** Text with Markdown in it, as rich text. Grey bars stand for it while the module loads. If that fails, it is shown as written. */
export function RichText(props: RichTextProps) {
  const [drawn, setDrawn] = useState<{ readonly with?: typeof loaded } | undefined>(() => loaded && { with: loaded });
  useEffect(() => {
    import('./MarkdownText.tsx').then(
      (module) => {
        loaded = module.default;
        setDrawn({ with: loaded });
      },
      () => setDrawn({}),
    );
  }, []);
  const MarkdownText = drawn?.with;
  if (MarkdownText) return <MarkdownText {...props} />;
  const isComing = !drawn && marks.test(props.text);
  return (
    <p className="tv-prose tv-lines" aria-busy={isComing}>
      {isComing ? <span className="rich-text-coming">{props.text}</span> : props.text}
    </p>
  );
}
