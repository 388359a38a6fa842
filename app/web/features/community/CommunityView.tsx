/*
 * Shows one of four lists, all built by EntryList from a way to read pages and a way to draw an
 * entry. A list controller holds the query, the rows and the state of reading; the search and the
 * status filter change the query, and the cards change or remove rows through it. On leaving, the
 * query, the page reached and the entry that had the focus are kept. On return they seed the new
 * list, and the focus goes back to that entry once rows are there.
 */
import { Fragment, type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { onLeaving } from '#web/shared/navigation/onLeaving.ts';
import { useRestoredPage } from '#web/shared/navigation/useRestoredPage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { isFocusIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { SearchField } from '#web/shared/ui/SearchField.tsx';
import { CommunityPostCard } from './CommunityPostCard.tsx';
import { type CommunityListQuery, communityApi } from './communityApi.ts';
import { type CommunityList, type CommunityListState, createCommunityList } from './communityList.ts';
import { type CommunityPost, toPost } from './communityRecords.ts';
import { type CommunityViewKey, statusFilters, whyNothing } from './communityViews.ts';
import type { CommunityRowsPage } from './loadedRows.ts';
import { MyCommentCard, MyReportCard } from './OwnRecordCards.tsx';

const track = 'pages/CommunityPage';

/**
 * Fixes the kind of list first and gives back a function that fits `card`. A changed post is laid
 * over the row the list holds: fields the new reading lacks keep their old values, and toPost
 * derives the post from the merged row. A row of a 1 and b 2, with b 3 read anew, becomes a 1 and
 * b 3.
 */
const postCard = (isInFeed: boolean) => (post: CommunityPost, list: CommunityList<CommunityPost>) => (
  <CommunityPostCard
    post={post}
    isInFeed={isInFeed}
    refreshes={list.getState().refreshes}
    onChanged={(read) => list.change(read.id, ({ row }) => toPost({ ...row, ...read.row }))}
    onRemoved={list.remove}
  />
);

/**
 * Functions and not ready elements, so only the chosen list is created. The Record type makes a
 * new view key fail to compile until it has an entry here.
 */
const views: Record<CommunityViewKey, () => ReactNode> = {
  feed: () => <EntryList view="feed" read={communityApi.getCommunityFeed} card={postCard(true)} />,
  mine: () => <EntryList view="mine" read={communityApi.getCommunityMine} card={postCard(false)} />,
  comments: () => (
    <EntryList
      view="comments"
      read={communityApi.getCommunityMyComments}
      card={(comment, list) => <MyCommentCard comment={comment} onRemoved={list.remove} />}
    />
  ),
  reports: () => <EntryList view="reports" read={communityApi.getCommunityMyReports} card={(report) => <MyReportCard report={report} />} />,
};

/** What everybody has written, or what the viewer has, with the way to find something in it. */
export const CommunityView = ({ view }: { readonly view: CommunityViewKey }) => views[view]();

/**
 * What is needed to build the list again after the reader has been on another page.
 */
interface LeftList extends Pick<CommunityListState<unknown>, 'asked'> {
  readonly pageNo: number;
  /** The entry that has led to another page. */
  readonly openedId: string;
}

interface EntryListProps<Entry extends { readonly id: string }> {
  readonly view: CommunityViewKey;
  readonly read: (query: CommunityListQuery, signal: AbortSignal) => Promise<CommunityRowsPage<Entry>>;
  /**
   * Has to give exactly one element for each entry, since useOpenedEntry matches the rows to the
   * children of the section by their position.
   */
  readonly card: (entry: Entry, list: CommunityList<Entry>) => ReactNode;
}

function EntryList<Entry extends { readonly id: string }>({ view, read, card }: EntryListProps<Entry>) {
  const translate = useTranslate();
  // The function uses names that are declared further down. That works because it runs later, on
  // leaving; called during this first render, it would throw. A list that has loaded no page yet
  // counts as page 1.
  const left = useRestoredPage((): LeftList => ({ asked, pageNo: loaded.pageNo || 1, openedId: openedId.current }));
  // A ref, because it is written while leaving and emptied after focusing, and neither should
  // cause a render.
  const openedId = useRef(left?.openedId ?? '');
  // Made once for each mounted EntryList, with the `read` of that moment; another view given to
  // the same instance would not replace it. pageNo is spread last, so it wins over anything in the
  // query.
  const [list] = useState(() =>
    createCommunityList<Entry>({ read: (pageNo, signal, asked) => read({ ...asked, pageNo }, signal), fallback: '社区内容读取失败', left }),
  );
  // failed tells which reading went wrong: 'first' puts the message above the rows, 'more' below
  // them.
  const { asked, loaded, reading, error, failed } = useController(list);
  const { rows, total, hasMore } = loaded;
  const entries = useOpenedEntry(rows, openedId);
  // The list is the same object throughout, so reading starts once on mounting and is stopped when
  // the component goes.
  useEffect(() => {
    void list.refresh();
    return list.stop;
  }, [list]);
  // Armed only while an error stands, so a connection that comes back does not repeat a reading
  // that had succeeded.
  useOnceOnline(error !== '', () => void list.again());
  // The reviewers decide on one's own entries. Among those of everybody new ones would move what is being read.
  useAutoRefresh(list.keepFresh, () => view !== 'feed' && reading === '' && error === '', toldByNotices);

  const isReading = reading === 'first' || reading === 'more';
  // Without this, the words for an empty list would also appear beside the skeleton or an error.
  const isSettled = !isReading && !error;
  const refresh = <RefreshButton isReading={reading === 'first'} track={`${track}.load`} onPress={list.refresh} />;
  const readAgain = <CommandButton look="is-small" text="重新读取" track={`${track}.load`} onPress={list.again} />;
  /** Stands where the reader is: under 刷新, or at the end of what they have read. */
  const failure =
    rows.length > 0 ? (
      <Notice tone="error" title={translate('社区读取失败')} text={error}>
        {readAgain}
      </Notice>
    ) : (
      <PageMessage error title="社区读取失败" detail={error} action={readAgain} />
    );
  // Rows stay visible while they are read again and after a failure. If loading more fails at 20
  // rows, these remain, the notice with its retry stands below them, and the button for more is
  // gone until the error is cleared. An entry without an id takes its position as key.
  return (
    <>
      {view === 'feed' ? (
        <FeedSearch keyword={asked.keyword ?? ''} isReading={reading === 'first'} onSearch={(keyword) => list.ask({ keyword })}>
          {refresh}
        </FeedSearch>
      ) : (
        <div className="tv-toolbar">
          <StatusFilter
            filters={statusFilters[view]}
            status={asked.status}
            isReading={reading === 'first'}
            onPick={(status) => list.ask({ status })}
          />
          {refresh}
        </div>
      )}
      {failed === 'first' && failure}
      {reading === 'first' && rows.length === 0 && (
        <LoadingSkeleton variant="rows" text="正在读取社区">
          <p>{translate('通过真实社区接口加载。')}</p>
        </LoadingSkeleton>
      )}
      {rows.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: from here one scrolls the list by keyboard.
        <section ref={entries} className="tv-panels" aria-label={translate('社区内容')} aria-busy={isReading} tabIndex={0}>
          {rows.map((entry, position) => (
            <Fragment key={entry.id || position}>{card(entry, list)}</Fragment>
          ))}
        </section>
      )}
      {isSettled && rows.length === 0 && <PageMessage {...whyNothing(view, asked)} />}
      {failed === 'more' && failure}
      {!error && reading !== 'first' && rows.length > 0 && (
        <div className="tv-buttons">
          {hasMore ? (
            <CommandButton
              text={reading === 'more' ? '正在加载…' : '加载更多'}
              disabled={isReading}
              track={`${track}.load.2`}
              onPress={list.more}
            />
          ) : (
            <p className="tv-hint">{`${translate('已加载全部')} · ${total} ${translate('项')}`}</p>
          )}
        </div>
      )}
    </>
  );
}

/** Whoever comes back from what a post is about goes on at this post, however far down it stands. */
function useOpenedEntry(rows: readonly { readonly id: string }[], openedId: RefObject<string>) {
  const entries = useRef<HTMLElement>(null);
  // The handler for leaving is registered once and would otherwise see only the rows of its first
  // render.
  const shown = useRef(rows);
  useLayoutEffect(() => {
    shown.current = rows;
    // The opened entry is still wanted, so its id is kept until a render brings rows.
    if (rows.length === 0) return;
    // An empty openedId must not match an entry whose id is empty. Nothing found gives -1, and
    // children[-1] is undefined, so nothing is focused.
    const entry = entries.current?.children[rows.findIndex(({ id }) => id !== '' && id === openedId.current)];
    // Whoever has already put the focus somewhere keeps it. An entry without a link is passed
    // over.
    if (isFocusIdle()) entry?.querySelector('a')?.focus();
    // Used up with the first rows, or each later refresh would pull the reader back to this entry.
    openedId.current = '';
  }, [rows, openedId]);
  useLayoutEffect(
    () =>
      onLeaving(() => {
        // With the focus in the third card this gives 2, and the id of the third row is
        // remembered. With none focused it gives -1, and the id becomes empty.
        const place = [...(entries.current?.children ?? [])].findIndex((entry) => entry.matches(':focus-within'));
        openedId.current = shown.current[place]?.id ?? '';
      }),
    [openedId],
  );
  // Has to be attached to the element whose direct children are the cards.
  return entries;
}

interface StatusFilterProps {
  readonly filters: (typeof statusFilters)[keyof typeof statusFilters];
  readonly status?: string | undefined;
  readonly isReading: boolean;
  readonly onPick: (status: string) => void;
}

/**
 * A choice asks the list at once, without a button. A query that has no status yet is shown as
 * 'all'.
 */
function StatusFilter({ filters, status = 'all', isReading, onPick }: StatusFilterProps) {
  const translate = useTranslate();
  return (
    <label>
      <span className="tv-hidden-text">{translate('按状态筛选')}</span>
      <select
        className="tv-select tv-input"
        value={status}
        disabled={isReading}
        data-track={`${track}.select.5`}
        onChange={({ target }) => onPick(target.value)}
      >
        {filters.map(([key, label]) => (
          <option key={key} value={key}>
            {translate(label)}
          </option>
        ))}
      </select>
    </label>
  );
}

interface FeedSearchProps {
  /** What is shown now was looked for by these words. */
  readonly keyword: string;
  readonly isReading: boolean;
  readonly onSearch: (keyword: string) => void;
  readonly children: ReactNode;
}

function FeedSearch({ keyword, isReading, onSearch, children }: FeedSearchProps) {
  // What is being typed, begun from the current keyword. Later keywords do not overwrite it, so a
  // refresh leaves half-written words alone.
  const [words, setWords] = useState(keyword);
  return (
    <form
      className="tv-toolbar"
      onSubmit={(event) => {
        // Otherwise the browser would send the form itself and load the page anew.
        event.preventDefault();
        // Spaces alone become an empty keyword, the same one that clearing sends.
        onSearch(words.trim());
      }}
    >
      <SearchField
        isField
        label="搜索社区动态"
        hint="搜索公开动态"
        maxLength={50}
        value={words}
        track={`${track}.input`}
        onChange={setWords}
      />
      <CommandButton text="搜索" disabled={isReading} track={`${track}.button`} />
      {keyword && (
        <CommandButton
          look="is-quiet"
          text="清除"
          track={`${track}.setKeywordDraft`}
          onPress={() => {
            // The field does not follow the keyword, so both have to be emptied. The button
            // depends on the keyword searched for, not on what is typed.
            setWords('');
            onSearch('');
          }}
        />
      )}
      {children}
    </form>
  );
}
