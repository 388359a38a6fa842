import { useOwnListings } from '#web/features/agents/registry/useOwnListings.ts';
import { MarketListView } from '#web/features/market/MarketListView.tsx';
import { MarketEmptyState } from '#web/features/market/marketControls.tsx';
import { agentListQuery, agentSourceOptions } from '#web/features/market/marketQueries.ts';
import { useMarketList } from '#web/features/market/useMarketList.ts';
import { useMarketSearch } from '#web/features/market/useMarketSearch.ts';
import { liveCatalog } from '#web/live/catalog/liveCatalog.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionTabLabels } from '#web/shared/navigation/sections.ts';
import { AgentServiceCard } from './AgentServiceCard.tsx';

/** The work that people let their agents do for others. */
export function OfferedAgents() {
  const search = useMarketSearch({ executionType: '' });
  const list = useMarketList(agentListQuery(search), liveCatalog.agent);
  const own = useOwnListings();
  return (
    <MarketListView
      list={list}
      search={search}
      hasPictures
      keepsPager
      label={sectionTabLabels.agents.market}
      placeholder="搜索服务名称或擅长领域，回车查询"
      condition={<AgentSourceSelect value={search.filters.executionType} onChange={(type) => search.filter('executionType', type)} />}
      empty={
        search.keyword ? (
          <MarketEmptyState title="没有找到匹配的服务" description="换个关键词试试。" resetLabel="清除搜索" onReset={search.clear} />
        ) : (
          <MarketEmptyState title="暂无已上架的智能体服务" description="稍后刷新查看。" resetLabel="刷新" onReset={list.refresh} />
        )
      }
    >
      <div className="tv-grid">
        {list.rows.map((item) => (
          <AgentServiceCard key={item.key} item={item} isOwn={own.includes(item.key)} />
        ))}
      </div>
    </MarketListView>
  );
}

interface AgentSourceSelectProps {
  readonly value: string;
  readonly onChange: (value: string) => void;
}

function AgentSourceSelect({ value, onChange }: AgentSourceSelectProps) {
  const translate = useTranslate();
  return (
    <select
      className="tv-select is-quiet"
      aria-label={translate('执行来源')}
      value={value}
      data-track="MarketPages.select"
      onChange={(event) => onChange(event.target.value)}
    >
      {agentSourceOptions.map((option) => (
        <option key={option.value} value={option.value}>
          {translate(option.label)}
        </option>
      ))}
    </select>
  );
}
