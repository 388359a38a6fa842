import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface Column<Row> {
  readonly name: string;
  readonly isNumber?: boolean;
  /** Keeps the text of a cell on one line, such as a time. */
  readonly isUnbroken?: boolean;
  readonly cell: (row: Row) => ReactNode;
}

interface DataTableProps<Row> {
  readonly label: string;
  readonly columns: readonly Column<Row>[];
  readonly rows: readonly Row[];
  readonly keyOf: (row: Row) => string;
  /** Takes the place of a table without rows. */
  readonly empty: string;
  readonly isDense?: boolean;
}

/**
 * A table that scrolls within itself where it is wider than its place. The names of its columns are given in Chinese, and translated here.
 */
export function DataTable<Row>({ label, columns, rows, keyOf, empty, isDense }: DataTableProps<Row>) {
  const translate = useTranslate();
  if (rows.length === 0) return <p className="tv-hint">{empty}</p>;
  return (
    // The arrow keys scroll only what has the focus.
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a wide table scrolls
    <section className="tv-table-scroll" aria-label={label} tabIndex={0} data-density={isDense ? 'compact' : undefined}>
      <table className="tv-table">
        <thead>
          <tr>
            {columns.map(({ name, isNumber }) => (
              <th key={name} scope="col" className={isNumber ? 'is-number' : undefined}>
                {translate(name)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr key={keyOf(row)}>
              {columns.map(({ name, isNumber, isUnbroken, cell }) => (
                <td key={name} className={isNumber ? 'is-number' : isUnbroken ? 'is-unbroken' : undefined}>
                  {cell(row)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}
