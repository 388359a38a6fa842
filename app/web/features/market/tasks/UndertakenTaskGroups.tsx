/*
 * Splits the tasks that a user has undertaken into headed sections and draws each task as a card.
 * The groups and their order come from `undertakenGroupOptions`. The rows arrive with their texts
 * ready, so a card only picks the wording for a whole task or a node and marks what is late. Where
 * a press leads is left to the parent, which gets the row through `onOpen`.
 */
import { undertakenGroupOptions } from '#web/features/market/marketQueries.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import type { UndertakenTaskRow } from './undertakenTasks.ts';

interface UndertakenTaskGroupsProps {
  readonly rows: readonly UndertakenTaskRow[];
  readonly onOpen: (row: UndertakenTaskRow) => void;
}

/** What the user has taken, sorted by how far it has come. */
export function UndertakenTaskGroups({ rows, onOpen }: UndertakenTaskGroupsProps) {
  const translate = useTranslate();
  // Rows keep their order within a group, and a group without rows loses its heading too: rows of
  // `progress` and `done` alone give two sections.
  const groups = undertakenGroupOptions
    .map(({ value, label }) => ({ label: translate(label), items: rows.filter(({ group }) => group === value) }))
    .filter(({ items }) => items.length > 0);
  // The translated label is the key, so no two groups may translate to the same words.
  return groups.map(({ label, items }) => (
    <section key={label} className="tv-stack" aria-label={label}>
      <h2>{label}</h2>
      <div className="tv-grid">
        {items.map((item) => (
          <UndertakenTaskCard key={item.key} item={item} onOpen={() => onOpen(item)} />
        ))}
      </div>
    </section>
  ));
}

/**
 * Both buttons do the same. The first has no text of its own, so its label names the action and
 * the task.
 */
function UndertakenTaskCard({ item, onOpen }: { readonly item: UndertakenTaskRow; readonly onOpen: () => void }) {
  const translate = useTranslate();
  const isWhole = item.kind === 'whole';
  // A late row copies this and replaces the value: `5月1日` becomes `5月1日 · 已逾期`, in the danger
  // tone.
  const limit = { label: '时限', value: item.deadlineText };
  return (
    <article className="tv-card tv-offer">
      <button
        type="button"
        className="tv-card-cover"
        aria-label={translate(isWhole ? '去整单交付：' : '去节点交付：') + item.title}
        data-track="MarketPages.onOpen.2"
        onClick={onOpen}
      />
      <header>
        <h3 className="tv-clamp">{item.title}</h3>
        <span className="tv-money">{item.price}</span>
      </header>
      <Facts items={[item.isLate ? { ...limit, value: `${limit.value} · 已逾期`, tone: 'danger' } : limit]} />
      <button
        type="button"
        className="tv-button is-primary"
        aria-description={item.title}
        data-track="MarketPages.onOpen.3"
        onClick={onOpen}
      >
        {item.nextAction}
      </button>
      <p className="tv-clamp">{item.nodeText}</p>
      <footer>
        <span className="tv-tag">{translate(isWhole ? '整单' : '节点')}</span>
        <span className={`tv-tag ${item.tone}`}>{item.statusText}</span>
      </footer>
    </article>
  );
}
