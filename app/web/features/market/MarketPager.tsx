import { CatalogPagination } from '#web/shared/ui/CatalogPagination.tsx';
import './MarketPager.css';

interface MarketPagerProps {
  readonly page: number;
  readonly total: number;
  readonly pageSize: number;
  readonly hidden?: boolean;
  readonly onChange: (page: number) => void;
}

/**
 * The last thing on a page with a long list. It has to stay the same one while another page is read, or the next of several quick presses
 * would not count: who must not show it meanwhile hides it.
 */
export function MarketPager({ page, total, pageSize, hidden, onChange }: MarketPagerProps) {
  const totalPages = Math.ceil(total / pageSize);
  return (
    <footer className={`market-pager ${totalPages > 1 ? 'tv-actionbar is-kept' : ''}`} hidden={hidden}>
      <CatalogPagination page={page} totalPages={totalPages} total={total} onChange={onChange} />
    </footer>
  );
}
