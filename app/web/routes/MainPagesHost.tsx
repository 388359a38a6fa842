import { useEffect } from 'react';
import { Navigate, useLocation } from 'react-router';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { applyAppearance } from '#web/shared/appearance/appearance.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { legacyRedirectTarget } from '#web/shared/navigation/legacyPaths.ts';
import { type NavSection, useNavSection } from '#web/shared/navigation/sections.ts';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';
import { WaitingNote } from '#web/shared/ui/WaitingNote.tsx';
import { MarketPageSwitch, ProfileHome, PublishEntry, ThemesPage } from './lazyPages.ts';
import { usePreviewActions } from './usePreviewActions.ts';
import { useSavedAppearance } from './useSavedAppearance.ts';
import { BesidePage, LazyPage } from './wrappers.tsx';

/** The one element of the main paths. It stays mounted from one to the next and changes the page inside. */
export function MainPagesHost() {
  const translate = useTranslate();
  const { pathname, search } = useLocation();
  const section = useNavSection();
  const { appearance, saving, apply } = useSavedAppearance();
  const { onPreview, publishing, endPublishing } = usePreviewActions();

  // The themes page paints the window itself, in the colours that it previews.
  const isPreviewingTheme = section === 'themes';
  useEffect(() => {
    if (!isPreviewingTheme) applyAppearance(appearance);
  }, [appearance, isPreviewingTheme]);

  const movedTo = legacyRedirectTarget(pathname, search);
  if (movedTo) return <Navigate to={movedTo} replace />;

  const ownPage = ownPageOf(section, new URLSearchParams(search).get('view') ?? '');
  const isMarket = section === 'tasks' || section === 'capabilities' || section === 'agents';
  return (
    <>
      <PageShell page={section}>
        {ownPage ? (
          <LazyPage name={ownPage} />
        ) : (
          <RoutePort outlivesAccount={isMarket}>
            {section === 'profile' && <ProfileHome appearance={appearance} />}
            {section === 'themes' && <ThemesPage appearance={appearance} onApply={apply} saving={saving} />}
            {isMarket && <MarketPageSwitch page={section} onPreview={onPreview} />}
          </RoutePort>
        )}
      </PageShell>
      {publishing && (
        <BesidePage placeholder={<WaitingNote text={translate('正在读取…')} />}>
          <PublishEntry action={publishing} onClose={endPublishing} />
        </BesidePage>
      )}
    </>
  );
}

/** Views of a market that show the user's own records on a page of their own. */
const ownViews = { capabilities: ['mine', 'appointments'], agents: ['mine', 'orders', 'listings'] };

function ownPageOf(section: NavSection, view: string) {
  if (section === 'messages' || section === 'community') return section;
  if ((section === 'capabilities' || section === 'agents') && ownViews[section].includes(view)) return section;
  return undefined;
}
