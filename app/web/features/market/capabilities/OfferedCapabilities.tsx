/*
 * Shows the market list of bookable capabilities. The search state goes through
 * capabilityListQuery into a path and parameters, useMarketList reads that list, and
 * liveCatalog.capability is the reader handed along for its rows. The chip rows come from the same
 * table that the query looks its parameters up in, so a chip picked here is a key the query knows.
 * When nothing is found, a narrowed search offers its reset, and otherwise the list offers a
 * refresh.
 */
import { useNavigate } from 'react-router';
import { CloudFdeEntry } from '#web/features/cloud-fde/CloudFdeEntry.tsx';
import { MarketListView } from '#web/features/market/MarketListView.tsx';
import { FilterChipRow, MarketEmptyState } from '#web/features/market/marketControls.tsx';
import { capabilityChipRows, capabilityListQuery, defaultCapabilityFilters } from '#web/features/market/marketQueries.ts';
import { useMarketList } from '#web/features/market/useMarketList.ts';
import { useMarketSearch } from '#web/features/market/useMarketSearch.ts';
import { liveCatalog } from '#web/live/catalog/liveCatalog.ts';
import { sectionTabLabels } from '#web/shared/navigation/sections.ts';
import { CapabilityColumns } from './CapabilityColumns.tsx';

/** The services that people, agents and organisations offer, each on a card. */
export function OfferedCapabilities() {
  const navigate = useNavigate();
  // The defaults are chip labels, not service values, because the query finds each row's
  // parameters under the label.
  const search = useMarketSearch(defaultCapabilityFilters);
  const list = useMarketList(capabilityListQuery(search), liveCatalog.capability);
  return (
    <MarketListView
      list={list}
      search={search}
      hasPictures
      keepsPager
      label={sectionTabLabels.capabilities.market}
      placeholder="搜索能力名称或描述，回车查询"
      banner={<CloudFdeEntry banner />}
      trackEnd=".2"
      filterRows={capabilityChipRows.map(({ name, label, chips }) => (
        <FilterChipRow
          key={name}
          label={label}
          items={Object.keys(chips)}
          value={search.filters[name]}
          onChange={(chip) => search.filter(name, chip)}
        />
      ))}
      empty={
        search.isNarrowed ? (
          <MarketEmptyState title="没有找到匹配的能力" description="试试其他关键词，或调整筛选条件。" onReset={search.reset} />
        ) : (
          <MarketEmptyState title="现在没有可预约的能力" description="稍后刷新查看。" resetLabel="刷新" onReset={list.refresh} />
        )
      }
    >
      <CapabilityColumns items={list.rows} onOpen={navigate} />
    </MarketListView>
  );
}
