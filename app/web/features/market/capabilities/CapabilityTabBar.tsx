import { Plus } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionTabKey, sectionTabLabel, sectionTabLabels } from '#web/shared/navigation/sections.ts';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';

interface CapabilityTabBarProps {
  readonly tab: string;
  readonly onTabChange: (tab: string) => void;
  readonly onPublish: () => void;
}

export function CapabilityTabBar({ tab, onTabChange, onPublish }: CapabilityTabBarProps) {
  const translate = useTranslate();
  const current = sectionTabKey('capabilities', tab);
  // Among the appointments the way to the market is the next step.
  const look = current === 'appointments' ? 'tv-button' : 'tv-button is-primary';
  return (
    <div className="tv-pagehead">
      <CatalogTabs
        items={Object.values(sectionTabLabels.capabilities)}
        value={sectionTabLabel('capabilities', current)}
        onChange={onTabChange}
        label="能力范围"
      />
      <button type="button" className={look} data-track="features/catalog/controls.onPublish" onClick={onPublish}>
        <Plus className="tv-icon" aria-hidden />
        {translate('发布能力卡')}
      </button>
    </div>
  );
}
