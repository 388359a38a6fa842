/*
 * Renders the three task lists: what the market offers, what the user has published and what the
 * user has taken on. Each one passes its search state through taskListQuery to useMarketList,
 * together with the reader that turns rows into cards, and lays the result out in MarketListView.
 * The names of the initial filters are the request's field names, so renaming one changes what is
 * sent. An empty list offers a reset if the search is narrowed, and otherwise the next sensible
 * step for that list.
 */
import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import { CloudFdeEntry } from '#web/features/cloud-fde/CloudFdeEntry.tsx';
import { MarketListView } from '#web/features/market/MarketListView.tsx';
import { FilterOptionRow, MarketEmptyState } from '#web/features/market/marketControls.tsx';
import {
  myTaskGroupOptions,
  myTaskSortOptions,
  taskAcceptanceOptions,
  taskExecutorOptions,
  taskListQuery,
  taskMarketSortOptions,
  undertakenGroupOptions,
} from '#web/features/market/marketQueries.ts';
import { useMarketList } from '#web/features/market/useMarketList.ts';
import { useMarketSearch } from '#web/features/market/useMarketSearch.ts';
import { liveCatalog } from '#web/live/catalog/liveCatalog.ts';
import { pickNumber } from '#web/shared/api/answerReaders.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionTabLabels } from '#web/shared/navigation/sections.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { toPublishedTaskCard } from './publishedTasks.ts';
import { TaskOffers } from './TaskOffers.tsx';
import type { useTaskCategories } from './taskCategories.ts';
import { UndertakenTaskGroups } from './UndertakenTaskGroups.tsx';
import { deliveryLink, toUndertakenTaskRow } from './undertakenTasks.ts';

/**
 * Follows the hook's result, so the options, the reading state, the error and the retry stay in
 * step with it.
 */
type TaskCategories = ReturnType<typeof useTaskCategories>;

interface OfferedTasksProps {
  readonly categories: TaskCategories;
  readonly onPreview: (label: string) => void;
}

/** What anybody may take. */
export function OfferedTasks({ categories, onPreview }: OfferedTasksProps) {
  // The sort starts at a value that is among the options, so one chip is shown as chosen; the
  // empty filters match the chip for no condition.
  const search = useMarketSearch({ sort: 'newest', categoryCode: '', nodeType: '', acceptanceComplexity: '' });
  const list = useMarketList(taskListQuery('market', search), liveCatalog.task);
  const { filters, filter } = search;

  // Decided only once the categories have been read without an error; before that the options may
  // be incomplete, and a valid choice would be thrown away. The options must include the empty
  // value, or the reset below would itself count as gone.
  const isCategoryGone =
    !categories.isReading && !categories.error && !categories.options.some(({ value }) => value === filters.categoryCode);
  // Runs after every render, since it has no dependency list, but acts only while the chosen
  // category is gone. The reset makes the condition false on the next render, which ends it.
  useEffect(() => {
    if (isCategoryGone) filter('categoryCode', '');
  });

  return (
    <MarketListView
      list={list}
      search={search}
      label={sectionTabLabels.tasks.market}
      placeholder={taskPlaceholder}
      banner={<CloudFdeEntry banner />}
      filterRows={
        <>
          <FilterOptionRow label="排序" options={taskMarketSortOptions} value={filters.sort} onChange={(sort) => filter('sort', sort)} />
          <div className="tv-buttons">
            <FilterOptionRow
              label="类目"
              options={categories.options}
              value={filters.categoryCode}
              onChange={(code) => filter('categoryCode', code)}
            />
            <CategoryStatus categories={categories} />
          </div>
          <FilterOptionRow
            label="节点"
            options={taskExecutorOptions}
            value={filters.nodeType}
            onChange={(type) => filter('nodeType', type)}
          />
          <FilterOptionRow
            label="验收"
            options={taskAcceptanceOptions}
            value={filters.acceptanceComplexity}
            onChange={(complexity) => filter('acceptanceComplexity', complexity)}
          />
        </>
      }
      empty={
        search.isNarrowed ? (
          <NothingFound onReset={search.reset} />
        ) : (
          <MarketEmptyState title="现在没有可接的任务" description="稍后刷新查看。" resetLabel="刷新" onReset={list.refresh} />
        )
      }
    >
      <TaskOffers rows={list.rows} onPreview={onPreview} />
    </MarketListView>
  );
}

/**
 * Reading comes before an error, so a retry replaces the old message with the progress text. Once
 * the categories are there, nothing is shown.
 */
function CategoryStatus({ categories: { isReading, error, refresh } }: { readonly categories: TaskCategories }) {
  const translate = useTranslate();
  if (isReading)
    return (
      <p role="status" className="tv-hint">
        {translate('正在读取类目…')}
      </p>
    );
  // Only the category row lacks its choices then; the task list itself is read separately and
  // stays usable.
  if (!error) return null;
  return (
    <p role="alert" className="tv-error">
      {translate('类目读取失败：')}
      {error}
      <CommandButton look="is-link is-small" text="重试类目" track="MarketPages.button" onPress={refresh} />
    </p>
  );
}

/** The user's own tasks. */
export function PublishedTasks({ onPublish }: { readonly onPublish: () => void }) {
  const search = useMarketSearch({ mineGroup: '', sort: 'newest' });
  // This reader yields cards with a state and a next action, which the market's reader is not
  // asked for.
  const list = useMarketList(taskListQuery('mine', search), toPublishedTaskCard);
  const { filters, filter } = search;
  return (
    <MarketListView
      list={list}
      search={search}
      label={sectionTabLabels.tasks.mine}
      placeholder={taskPlaceholder}
      filterRows={
        <>
          <FilterOptionRow
            label="状态"
            options={myTaskGroupOptions}
            value={filters.mineGroup}
            onChange={(group) => filter('mineGroup', group)}
          />
          <FilterOptionRow label="排序" options={myTaskSortOptions} value={filters.sort} onChange={(sort) => filter('sort', sort)} />
        </>
      }
      empty={
        search.isNarrowed ? (
          <NothingFound onReset={search.reset} />
        ) : (
          <MarketEmptyState
            title="还没有发布的任务"
            description="发布后会出现在这里，审核、托管和交付都从这里跟进。"
            resetLabel="发布任务"
            onReset={onPublish}
          />
        )
      }
    >
      <TaskOffers rows={list.rows} />
    </MarketListView>
  );
}

/** What the user has taken on. */
export function UndertakenTasks({ onMarket }: { readonly onMarket: () => void }) {
  const navigate = useNavigate();
  const search = useMarketSearch({ group: '' });
  const list = useMarketList(taskListQuery('undertaken', search), toUndertakenTaskRow);
  const { filters, filter } = search;
  // Adds the number of tasks to each group's label and leaves the value alone, so the filter works
  // the same with or without counts.
  const options = undertakenGroupOptions.map(({ value, label }) => {
    // The empty value stands for the whole list, whose count is kept under 'all'. Counts that are
    // absent or unreadable become 0.
    const count = pickNumber(list.counts ?? {}, value || 'all') ?? 0;
    // With counts of all 3 and review 1 the chips read 全部 3 and 待验收 1, while a group at 0 keeps
    // its bare label.
    return { value, label: count > 0 ? `${label} ${count}` : label };
  });
  return (
    <MarketListView
      list={list}
      search={search}
      label={sectionTabLabels.tasks.undertaken}
      placeholder="搜索我承接的任务或节点，回车查询"
      filterRows={<FilterOptionRow label="分组" options={options} value={filters.group} onChange={(group) => filter('group', group)} />}
      empty={
        search.isNarrowed ? (
          <NothingFound onReset={search.reset} />
        ) : (
          <MarketEmptyState
            title="还没有承接的任务"
            description="在任务市场领取节点或整单后，会出现在这里，点进去就能交付。"
            resetLabel="返回任务市场"
            onReset={onMarket}
          />
        )
      }
    >
      <UndertakenTaskGroups
        rows={list.rows}
        onOpen={(row) => {
          // The link is empty when the row has no usable task id, and opening such a row then does
          // nothing.
          const link = deliveryLink(row);
          if (link) navigate(link);
        }}
      />
    </MarketListView>
  );
}

/**
 * Declared below the components that use it, which works because they read it when rendering,
 * after the module has loaded.
 */
const taskPlaceholder = '搜索任务名称或能力标签，回车查询';

/**
 * Shared by the three lists for a narrowed search; an unnarrowed one gets its own wording and
 * action.
 */
const NothingFound = ({ onReset }: { readonly onReset: () => void }) => (
  <MarketEmptyState title="没有找到匹配的任务" description="试试其他关键词，或调整筛选条件。" onReset={onReset} />
);
