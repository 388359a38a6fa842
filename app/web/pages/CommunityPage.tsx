import { type MouseEvent, useState } from 'react';
import { useLocation, useSearchParams } from 'react-router';
import { CommunityView } from '#web/features/community/CommunityView.tsx';
import { toCommunityView } from '#web/features/community/communityViews.ts';
import { CommunityPublishEntryDialog } from '#web/features/community-publish/CommunityPublishEntryDialog.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionTabKey, sectionTabLabels } from '#web/shared/navigation/sections.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';
import { AddLink } from './AddLink.tsx';

const tabs = sectionTabLabels.community;
const track = 'pages/CommunityPage';
const tabTracks = ['select', 'select.2', 'select.3', 'select.4'].map((code) => `${track}.${code}`);

export default function CommunityPage() {
  const translate = useTranslate();
  const userId = useCurrentUserId();
  // A view begins anew whenever it is opened, also by the back button.
  const { key: visit } = useLocation();
  const [query, setQuery] = useSearchParams();
  const [isPublishing, setPublishing] = useState(false);
  const view = toCommunityView(query.get('view'));
  const openTab = (label: string) => {
    const next = sectionTabKey('community', label);
    setQuery(next === 'feed' ? {} : { view: next }, { replace: next === view });
  };
  const publish = (event: MouseEvent) => {
    if (!userId || event.ctrlKey || event.metaKey || event.shiftKey) return;
    event.preventDefault();
    setPublishing(true);
  };
  return (
    <section className="tv-stack" aria-label={translate('Telvaro社区')}>
      <div className="tv-pagehead">
        <CatalogTabs items={Object.values(tabs)} value={tabs[view]} onChange={openTab} label="社区数据范围" track={tabTracks} />
        <AddLink text="发布帖子" to="/community/publish" track={`${track}.readUserId`} onClick={publish} />
      </div>
      <CommunityView key={`${view}:${visit}`} view={view} />
      {isPublishing && <CommunityPublishEntryDialog key={userId} onClose={() => setPublishing(false)} />}
    </section>
  );
}
