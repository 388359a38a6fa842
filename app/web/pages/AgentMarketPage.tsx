/*
 * Shows the agents market: tabs, a link to register an agent, and the offered agents below. The
 * location key changes with each navigation, even to the same address, and as the key of the list
 * it makes the list mount again with fresh state.
 */
import { useLocation } from 'react-router';
import { OfferedAgents } from '#web/features/market/agents/OfferedAgents.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionTabLabels, useViewParam } from '#web/shared/navigation/sections.ts';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';
import { AddLink } from './AddLink.tsx';

export function AgentMarketPage() {
  const translate = useTranslate();
  // The market begins anew whenever it is opened, also by its own tab.
  const { key: visit } = useLocation();
  // The selected tab goes to the tab strip only; the list below does not receive it.
  const [tab, openTab] = useViewParam('agents');
  return (
    <section className="tv-stack" aria-label={translate('智能市场页面')}>
      <div className="tv-pagehead">
        <CatalogTabs items={Object.values(sectionTabLabels.agents)} value={tab} onChange={openTab} label="智能体业务范围" />
        <AddLink text="登记智能体" to="/agents/register" track="MarketPages.Link.2" />
      </div>
      <OfferedAgents key={visit} />
    </section>
  );
}
