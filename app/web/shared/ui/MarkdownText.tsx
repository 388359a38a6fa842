import Markdown from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { CodeBlock } from './CodeBlock.tsx';

interface MarkdownTextProps {
  readonly text: string;
  /** What stands for a picture without a description. With it no picture is fetched: its address may carry off what is private. */
  readonly inPlaceOfPictures?: string;
  /** Begins the element codes of links and buttons in it. */
  readonly track?: string;
}

/** Text with Markdown in it. HTML in it is left out, and links open outside the window. Load it when it is first needed. */
export default function MarkdownText({ text, inPlaceOfPictures, track = 'shared/ui/MarkdownText' }: MarkdownTextProps) {
  return (
    <div className="tv-prose">
      <Markdown
        remarkPlugins={[remarkGfm]}
        skipHtml
        urlTransform={safeAddress}
        components={{
          a: ({ href, children }) =>
            href ? (
              <a href={href} target="_blank" rel="noopener noreferrer" data-track={`${track}.a`}>
                {children}
              </a>
            ) : (
              children
            ),
          // The code inside brings its own frame.
          pre: ({ children }) => children,
          code: ({ className = '', children }) => {
            const code = String(children ?? '').replace(/\n$/, '');
            const language = /language-(\S+)/.exec(className)?.[1];
            // A block of one line without a language looks like code within a sentence, and is drawn so.
            return language || code.includes('\n') ? (
              <CodeBlock code={code} language={language} track={`${track}.copy`} />
            ) : (
              <code>{code}</code>
            );
          },
          ...(inPlaceOfPictures && { img: ({ alt }) => alt || inPlaceOfPictures }),
        }}
      >
        {text}
      </Markdown>
    </div>
  );
}

const openable = ['http:', 'https:', 'mailto:'];

/** Others wrote this text: its links may neither start programs of this computer nor run anything here. */
const safeAddress = (address: string): string | undefined =>
  openable.includes(URL.parse(address, location.href)?.protocol ?? '') ? address : undefined;
