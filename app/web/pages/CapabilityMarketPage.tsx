import { useLocation } from 'react-router';
import { CapabilityTabBar } from '#web/features/market/capabilities/CapabilityTabBar.tsx';
import { OfferedCapabilities } from '#web/features/market/capabilities/OfferedCapabilities.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useViewParam } from '#web/shared/navigation/sections.ts';

export function CapabilityMarketPage({ onPreview }: { readonly onPreview: (label: string) => void }) {
  const translate = useTranslate();
  // The market begins anew whenever it is opened, also by its own tab.
  const { key: visit } = useLocation();
  const [tab, openTab] = useViewParam('capabilities');
  return (
    <section className="tv-stack" aria-label={translate('能力市场页面')}>
      <CapabilityTabBar tab={tab} onTabChange={openTab} onPublish={() => onPreview('发布能力卡')} />
      <OfferedCapabilities key={visit} />
    </section>
  );
}
