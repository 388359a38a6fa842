import { Navigate, useLocation } from 'react-router';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from '#web/pages/PagePlaceholder.tsx';
import { legacyRedirectTarget } from '#web/shared/navigation/legacyPaths.ts';
import { useNavSection } from '#web/shared/navigation/sections.ts';
import { RoutePort } from '#web/shared/ui/RoutePort.tsx';
import { MarketPageSwitch, ProfileHome } from './lazyPages.ts';
import { LazyPage } from './wrappers.tsx';

/** The one element of the main paths. It stays mounted from one to the next and changes the page inside. */
export function MainPagesHost() {
  const { pathname, search } = useLocation();
  const section = useNavSection();
  const movedTo = legacyRedirectTarget(pathname, search);
  if (movedTo) return <Navigate to={movedTo} replace />;
  return (
    <PageShell page={section}>
      <MainPage section={section} view={new URLSearchParams(search).get('view') ?? ''} />
    </PageShell>
  );
}

/** Views of a market that show the user's own records on a page of their own. */
const ownViews: Readonly<Record<string, readonly string[]>> = {
  capabilities: ['mine', 'appointments'],
  agents: ['mine', 'orders', 'listings'],
};

function MainPage({ section, view }: { readonly section: string; readonly view: string }) {
  if (section === 'messages' || section === 'community') return <LazyPage name={section} />;
  if ((section === 'capabilities' || section === 'agents') && ownViews[section]?.includes(view)) return <LazyPage name={section} />;
  return (
    <RoutePort>
      {section === 'profile' && <ProfileHome />}
      {section === 'themes' && <PagePlaceholder />}
      {(section === 'tasks' || section === 'capabilities' || section === 'agents') && <MarketPageSwitch page={section} />}
    </RoutePort>
  );
}
