import { CopyButton } from './CopyButton.tsx';
import './CodeBlock.css';

interface CodeBlockProps {
  readonly code: string;
  readonly language?: string | undefined;
  readonly track: string;
}

export const CodeBlock = ({ code, language = 'code', track }: CodeBlockProps) => (
  <figure className="code-block">
    <figcaption>
      <span>{language}</span>
      <CopyButton text={code} label="复制代码" track={track} />
    </figcaption>
    {/* Wide code scrolls, by the keyboard too. */}
    {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls */}
    <pre tabIndex={0}>
      <code>{code}</code>
    </pre>
  </figure>
);
