/*
 * Shows the text of a post and its media. A long text starts folded and swaps one button for
 * another as it opens and closes, with the focus carried over. Media keep their given order:
 * videos play in place, while pictures are thumbnails that open a viewer holding the pictures
 * only. Folding, the selected picture and a failed thumbnail are each local state of the component
 * concerned.
 */
import { useEffect, useRef, useState } from 'react';
import { clampText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommunityImageViewer } from './CommunityImageViewer.tsx';
import type { CommunityMediaItem } from './communityRecords.ts';
import './community.css';

const track = 'features/catalog/CommunityPostContent';

interface PostContentProps {
  readonly content: string;
  readonly media: readonly CommunityMediaItem[];
  /** Whether a post without a text says so. */
  readonly showEmpty: boolean;
}

/** What somebody has written, and the pictures and videos beside it. */
export function CommunityPostContent({ content, media, showEmpty }: PostContentProps) {
  const translate = useTranslate();
  return (
    <>
      {content ? <FoldedText text={content} /> : showEmpty && <p className="tv-prose tv-muted">{translate('暂无帖子正文。')}</p>}
      {media.length > 0 && <PostMedia media={media} />}
    </>
  );
}

/**
 * Counted in characters after runs of white space are drawn together: 260 are still shown whole,
 * 261 are folded.
 */
const longestExcerpt = 260;

function FoldedText({ text }: { readonly text: string }) {
  const translate = useTranslate();
  const [isExpanded, setExpanded] = useState(false);
  const toggle = useRef<HTMLButtonElement>(null);
  // Keeps the effect from taking the focus when the text first appears. It need not be set back,
  // since after mounting only a press changes isExpanded.
  const isPressed = useRef(false);
  // On opening, preventScroll is true, because the new button stands below the whole text. On
  // folding it is false, so the browser may scroll back up to the short version.
  useEffect(() => {
    // The button that was pressed is gone. The other one takes its focus, and the reader stays at the beginning of the text.
    if (isPressed.current) toggle.current?.focus({ preventScroll: isExpanded });
  }, [isExpanded]);
  const press = () => {
    isPressed.current = true;
    setExpanded(!isExpanded);
  };

  const excerpt = clampText(text, '', longestExcerpt);
  // Measured like this so that blank lines alone do not fold a text: two letters with 300 spaces
  // between them count as 3.
  const isLong = text.replace(/\s+/g, ' ').length > longestExcerpt;
  // Both versions give their button the same ref. Only one is rendered at a time, so toggle points
  // to the current one when the effect runs.
  if (isLong && !isExpanded) {
    return (
      <button ref={toggle} type="button" className="tv-prose" aria-expanded={false} data-track={`${track}.setExpanded`} onClick={press}>
        <span>{excerpt}</span>
        <span className="tv-button is-link is-small">{translate('查看全文')}</span>
      </button>
    );
  }
  return (
    <div className="tv-prose">
      <p>{text}</p>
      {isLong && (
        <button
          ref={toggle}
          type="button"
          className="tv-button is-link is-small"
          aria-expanded
          data-track={`${track}.setExpanded.2`}
          onClick={press}
        >
          {translate('收起全文')}
        </button>
      )}
    </div>
  );
}

function PostMedia({ media }: Pick<PostContentProps, 'media'>) {
  const translate = useTranslate();
  // A position among the pictures, not among all media. The first one is 0, so closed has to be
  // undefined and is tested as such.
  const [selected, setSelected] = useState<number>();
  // The filter keeps the same objects, which lets indexOf find an item by identity further down.
  const images = media.filter(({ type }) => type === 'image');
  return (
    <div className="tv-gallery">
      {media.map((item) => {
        if (item.type === 'video') {
          // biome-ignore lint/a11y/useMediaCaption: the service has no captions for the videos of its users.
          return <video key={item.key} className="community-video" src={item.url} controls playsInline preload="metadata" />;
        }
        // With a picture, a video and a second picture, the latter is at 2 in media but at 1 here.
        // Its label says 2, and the viewer opens at 1.
        const position = images.indexOf(item);
        return (
          <button
            key={item.key}
            type="button"
            aria-label={`${translate('预览帖子图片')} ${position + 1}`}
            data-track={`${track}.setSelected`}
            onClick={() => setSelected(position)}
          >
            <Thumbnail url={item.url} />
          </button>
        );
      })}
      {selected !== undefined && <CommunityImageViewer images={images} initial={selected} onClose={() => setSelected(undefined)} />}
    </div>
  );
}

/**
 * Has its own state, so one broken picture leaves the others alone. On failure the words take its
 * place inside the button, which stays pressable.
 */
function Thumbnail({ url }: { readonly url: string }) {
  const translate = useTranslate();
  const [hasFailed, setFailed] = useState(false);
  // The button around it opens the viewer, which loads it anew.
  if (hasFailed) return translate('图片加载失败，点击重试');
  return <img src={url} alt={translate('帖子附件')} loading="lazy" onError={() => setFailed(true)} />;
}
