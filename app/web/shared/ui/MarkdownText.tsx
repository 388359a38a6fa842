import Markdown from 'react-markdown';
import remarkGfm from 'remark-gfm';

interface MarkdownTextProps {
  readonly text: string;
  /** What stands for a picture without a description. With it no picture is fetched: its address may carry off what is private. */
  readonly inPlaceOfPictures?: string;
}

/** Text with Markdown in it. HTML in it is left out, and links open outside the window. Load it when it is first needed. */
export default function MarkdownText({ text, inPlaceOfPictures }: MarkdownTextProps) {
  return (
    <div className="tv-prose">
      <Markdown
        remarkPlugins={[remarkGfm]}
        skipHtml
        components={{
          a: ({ href, children }) => (
            <a href={href} target="_blank" rel="noopener noreferrer" data-track="shared/ui/MarkdownText.a">
              {children}
            </a>
          ),
          ...(inPlaceOfPictures && { img: ({ alt }) => alt || inPlaceOfPictures }),
        }}
      >
        {text}
      </Markdown>
    </div>
  );
}
