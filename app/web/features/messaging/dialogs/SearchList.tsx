import { Search } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import { trackOf } from './ModalFrame.tsx';
import './SearchList.css';

interface SearchListProps {
  readonly ref: Ref<HTMLInputElement>;
  readonly label: string;
  /** The name of the dialog in its element codes. */
  readonly name: string;
  readonly search: string;
  readonly onSearch: (text: string) => void;
  /** How many rows there are without a search. They set the height, so that nothing moves while one types. */
  readonly total: number;
  /** Stands in place of rows. */
  readonly empty: string;
  readonly children: readonly ReactNode[];
}

/** A search field over the rows that one picks from. */
export const SearchList = ({ ref, label, name, search, onSearch, total, empty, children }: SearchListProps) => (
  <>
    <label className="tv-search is-field">
      <Search className="tv-icon" aria-hidden />
      <input
        ref={ref}
        type="search"
        placeholder={label}
        aria-label={label}
        value={search}
        data-track={trackOf(`${name}.input`)}
        data-analytics-kind="search"
        onChange={({ target }) => onSearch(target.value)}
      />
    </label>
    <div className="message-search-list" style={{ blockSize: `min(20rem, 40dvh, ${total} * 3.5rem)` }}>
      {children.length > 0 ? children : <p className="tv-hint">{empty}</p>}
    </div>
  </>
);

export const contains = (text: string, search: string): boolean => text.toLowerCase().includes(search.trim().toLowerCase());
