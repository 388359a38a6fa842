import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './CodeBlock.css';

interface CodeBlockProps {
  readonly code: string;
  readonly language?: string | undefined;
  readonly track: string;
}

export function CodeBlock({ code, language = 'code', track }: CodeBlockProps) {
  const translate = useTranslate();
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), 1600);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const copy = () =>
    // Plain http pages have no clipboard. The code can still be selected.
    navigator.clipboard?.writeText(code).then(
      () => setCopied(true),
      () => undefined,
    );

  const Icon = isCopied ? Check : Copy;
  return (
    <figure className="code-block">
      <figcaption>
        <span>{language}</span>
        <button className="tv-button is-quiet is-small" type="button" data-track={track} onClick={copy}>
          <Icon className="tv-icon" aria-hidden />
          <span>{translate(isCopied ? '已复制' : '复制代码')}</span>
        </button>
      </figcaption>
      {/* Wide code scrolls, by the keyboard too. */}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls */}
      <pre tabIndex={0}>
        <code>{code}</code>
      </pre>
    </figure>
  );
}
