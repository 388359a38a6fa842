import { Plus } from 'lucide-react';
import { useLocation } from 'react-router';
import { OfferedTasks, PublishedTasks, UndertakenTasks } from '#web/features/market/tasks/TaskLists.tsx';
import { useTaskCategories } from '#web/features/market/tasks/taskCategories.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionTabLabels, useViewParam } from '#web/shared/navigation/sections.ts';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';

const tabs = sectionTabLabels.tasks;

export function TaskMarketPage({ onPreview }: { readonly onPreview: (label: string) => void }) {
  const translate = useTranslate();
  // A tab begins anew whenever it is opened, also by the back button.
  const { key: visit } = useLocation();
  const [tab, openTab] = useViewParam('tasks');
  const categories = useTaskCategories();
  const publish = () => onPreview('发布任务');
  return (
    <section className="tv-stack" aria-label={translate('任务市场页面')}>
      <div className="tv-pagehead">
        <CatalogTabs items={Object.values(tabs)} value={tab} onChange={openTab} label="任务范围" />
        <button type="button" className="tv-button is-primary" data-track="MarketPages.onPreview" onClick={publish}>
          <Plus className="tv-icon" aria-hidden />
          {translate('发布任务')}
        </button>
      </div>
      {tab === tabs.market && <OfferedTasks key={visit} categories={categories} onPreview={onPreview} />}
      {tab === tabs.mine && <PublishedTasks key={visit} onPublish={publish} />}
      {tab === tabs.undertaken && <UndertakenTasks key={visit} onMarket={() => openTab(tabs.market)} />}
    </section>
  );
}
