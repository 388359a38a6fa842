import { useLocation } from 'react-router';
import { isListPage } from '#web/shared/pages.ts';
import { LoadingSkeleton } from './LoadingSkeleton.tsx';

/** Stands for a page whose module is on its way. */
export function PagePlaceholder() {
  const { pathname, search } = useLocation();
  return <LoadingSkeleton variant={isListPage(pathname, search) ? 'cards' : 'detail'} />;
}
