import { useEffect, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { PreparedOrders } from '#web/features/agents/integrations/PreparedOrders.tsx';
import { AgentRegistryPanel } from '#web/features/agents/registry/AgentRegistryPanel.tsx';
import { ServiceOrderList } from '#web/features/service-orders/order/ServiceOrderList.tsx';
import { serviceOrderApi } from '#web/features/service-orders/serviceOrderApi.ts';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionTabKey, sectionTabLabels } from '#web/shared/navigation/sections.ts';
import { useReplaceAddress } from '#web/shared/navigation/useReplaceAddress.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';
import { AddLink } from './AddLink.tsx';
import { AgentServicePanel } from './AgentServicePanel.tsx';
import './AgentsPage.css';

const tabs = sectionTabLabels.agents;
const sources = { local: '自有智能体', purchased: '选购智能体', tools: '本机连接与接入工具' };

/** What has to do with the user's own agents. The address says which part is shown. */
export default function AgentsPage() {
  const translate = useTranslate();
  const navigate = useNavigate();
  const { pathname, search } = useLocation();
  const viewerId = useCurrentUserId() ?? '';
  const [notice, forgetNotice] = useHandedNotice();
  const { data: todo, isReading, refresh } = useLatestRead((signal) => serviceOrderApi.todo(signal), [], { fallback: '', keepOld: true });
  useAutoRefresh(refresh, () => !isReading, toldByNotices);

  const query = new URLSearchParams(search);
  const tab = query.get('view') === 'orders' ? tabs.orders : tabs.mine;
  const source = Object.entries(sources).find(([key]) => key === query.get('source'))?.[1] ?? sources.local;

  const open = (address: Record<string, string>) => {
    forgetNotice();
    const next = `?${new URLSearchParams(address)}`;
    // Opened once more, a tab is no further step for the back button.
    navigate({ pathname, search: next }, { replace: next === search });
  };
  const openTab = (label: string) =>
    open(label === tabs.mine ? { view: 'mine', source: 'local' } : { view: sectionTabKey('agents', label) });
  const openSource = (label: string) =>
    open({ view: 'mine', source: Object.entries(sources).find(([, name]) => name === label)?.[0] ?? 'local' });

  return (
    <section className="tv-stack" aria-label={translate('智能体业务')}>
      <div className="tv-pagehead">
        <CatalogTabs
          items={Object.values(tabs)}
          value={tab}
          onChange={openTab}
          label="智能体业务范围"
          track="pages/AgentsPage.openTab"
          panel="agents-view"
          counts={{ [tabs.orders]: todo?.total ?? 0 }}
        />
        <AddLink text="登记智能体" to="/agents/register" track="pages/AgentsPage.Link" />
      </div>
      <div className="tv-stack" role="tabpanel" id="agents-view" aria-labelledby="agents-view-tab">
        {tab === tabs.orders ? (
          <>
            <PreparedOrders />
            <ServiceOrderList viewerId={viewerId} onRefresh={refresh} />
          </>
        ) : (
          <>
            <CatalogTabs
              items={Object.values(sources)}
              value={source}
              onChange={openSource}
              label="我的智能体来源"
              track="pages/AgentsPage.openSource"
              panel="agents-source"
              className="tv-segments agents-sources"
            />
            <div className="tv-stack" role="tabpanel" id="agents-source" aria-labelledby="agents-source-tab">
              {source === sources.purchased ? (
                <AgentServicePanel onMarket={() => openTab(tabs.market)} />
              ) : (
                <AgentRegistryPanel section={source === sources.tools ? 'tools' : 'local'} notice={notice} />
              )}
            </div>
          </>
        )}
      </div>
    </section>
  );
}

/** What the page before has to say about what was done there. It is said once: neither a reload nor the back button brings it again. */
function useHandedNotice(): [notice: string, forget: () => void] {
  const changeAddress = useReplaceAddress();
  const { pathname, search, state } = useLocation();
  const [notice, setNotice] = useState('');
  const handed = pickText(recordOrEmpty(state), 'notice');
  useEffect(() => {
    if (!handed) return;
    setNotice(handed);
    changeAddress({ pathname, search });
  }, [handed, pathname, search, changeAddress]);
  return [notice, () => setNotice('')];
}
