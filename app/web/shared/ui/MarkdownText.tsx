import Markdown from 'react-markdown';
import remarkGfm from 'remark-gfm';

/** Text with Markdown in it. HTML in it is left out, and links open outside the window. Load it when it is first needed. */
export default function MarkdownText({ text }: { readonly text: string }) {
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
        }}
      >
        {text}
      </Markdown>
    </div>
  );
}
