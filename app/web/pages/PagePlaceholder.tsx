/*
 * Says that a page is not open yet and offers one link onwards, chosen by the section the reader
 * is in.
 */
import { Hourglass } from 'lucide-react';
import { Link } from 'react-router';
import { useNavSection } from '#web/shared/navigation/sections.ts';

/** Stands in for a page that is not built yet. */
export function PagePlaceholder() {
  // In `messages` a link to `/messages` would lead nowhere new, so there it goes to `/tasks`.
  const atWorkbench = useNavSection() === 'messages';
  return (
    <section className="tv-empty">
      <Hourglass className="tv-icon" aria-hidden />
      <p>这个页面还没有开放。</p>
      <Link className="tv-button is-primary" to={atWorkbench ? '/tasks' : '/messages'} data-track="pages/PagePlaceholder.Link">
        {atWorkbench ? '去任务市场看看' : '返回工作台'}
      </Link>
    </section>
  );
}
