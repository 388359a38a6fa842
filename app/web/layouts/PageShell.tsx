import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { isListPage } from '#web/shared/navigation/listPages.ts';
import { restoredUiKind } from '#web/shared/navigation/restoredUiKind.ts';
import { keepReturnPoint, returnPointOf, useReturnPoint } from '#web/shared/navigation/returnPoint.ts';
import { type NavSection, navItems, navigateToSection } from '#web/shared/navigation/sections.ts';
import { subscribeRealtime } from '#web/shared/realtime/subscribeRealtime.ts';
import { FrameSlot } from '#web/shared/ui/frameSlot.tsx';
import { PageBack, PageBackSlotContext } from '#web/shared/ui/PageBack.tsx';
import { AccountChip } from './AccountChip.tsx';
import { MobileNavigation, MobileNavigationToggle, profileItem, Sidebar } from './Navigation.tsx';
import { OfflineNote } from './OfflineNote.tsx';
import { TopbarTools } from './TopbarTools.tsx';
import './PageShell.css';

interface PageShellProps {
  readonly page: NavSection;
  readonly title?: string;
  readonly backTo?: string;
  /** A page on which one writes something for long: its frame offers less, and its links keep the address's query. */
  readonly variant?: keyof typeof variantClasses;
  /** Takes over the actions of the top bar, each with its name and with what it does by itself. */
  readonly onPreview?: (label: string, openDefault: () => void) => void;
  readonly children: ReactNode;
}

const variantClasses = { 'task-plan': 'task-plan-secondary', 'community-publish': 'community-publish-shell' };
const pageClasses: Partial<Record<NavSection, string>> = { messages: 'is-message-shell', billing: 'is-billing-shell' };

/** The frame of every signed-in page: sidebar, top bar and the page itself. */
export function PageShell({ page, title, backTo, variant, onPreview, children }: PageShellProps) {
  const translate = useTranslate();
  const { pathname, search } = useLocation();
  const navigate = useNavigate();
  const [backSlot, setBackSlot] = useState<HTMLElement | null>(null);
  const frame = useKeptFocus();
  const content = useRef<HTMLDivElement>(null);
  useStandingRealtime();
  useKeptOpener();

  // biome-ignore lint/correctness/useExhaustiveDependencies: each page begins at its top, though the frame stays.
  useLayoutEffect(() => void content.current?.scrollTo(0, 0), [pathname]);

  const go = (section: NavSection) => {
    if (variant) navigate(`/${section}${keptQuery(variant, search)}`);
    else navigateToSection(section);
  };

  const current = page === 'themes' ? 'profile' : page;
  const back = backTo ?? (variant ? '/tasks' : defaultBack(page, pathname));
  return (
    <main
      ref={frame}
      className={['workbench main-pages-shell', pageClasses[page], variant && variantClasses[variant]].filter(Boolean).join(' ')}
      data-list-page={isListPage(pathname, search) || undefined}
      data-restored-ui={restoredUiKind(pathname) ?? (isContacts(page, search) ? 'contacts' : undefined)}
    >
      <Sidebar current={current} onGo={go} plain={variant !== undefined} />
      <header className="tv-topbar">
        {!variant && <MobileNavigationToggle />}
        <span ref={setBackSlot} className="page-back-slot" />
        {back && <PageBack to={back} />}
        <h1>{translate(title ?? defaultTitle(page))}</h1>
        {variant ? (
          <button
            className="tv-button is-quiet tv-account"
            type="button"
            aria-label={translate('打开个人中心')}
            data-track="layouts/PageShell.go.3"
            onClick={() => go('profile')}
          >
            <AccountChip allowDesignIdentity={false} />
          </button>
        ) : (
          <TopbarTools onPreview={onPreview} />
        )}
      </header>
      <OfflineNote />
      <MobileNavigation current={current} onGo={go} />
      <FrameSlot />
      <div ref={content} className="tv-page">
        <PageBackSlotContext value={backSlot}>{children}</PageBackSlotContext>
      </div>
    </main>
  );
}

/** Keeps the realtime channel open on every page, also on those that do not listen themselves. */
function useStandingRealtime() {
  const { status } = useAuth();
  useEffect(() => (status === 'authenticated' ? subscribeRealtime(() => undefined) : undefined), [status]);
}

/** A page that was opened from elsewhere still leads back there after its user has gone on to a page below it and returned. */
function useKeptOpener() {
  const { pathname } = useLocation();
  const here = useReturnPoint();
  useEffect(() => {
    if (here.openedFrom || returnPointOf(pathname)?.openedFrom) keepReturnPoint(pathname, here);
  }, [pathname, here]);
}

/** Which control of the frame had the focus when the last frame went. */
let focusedControl = -1;

/** Pages of different kinds bring frames of their own. Whoever goes through them by keyboard stays on the same control. */
function useKeptFocus() {
  const frame = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const controls = [...(frame.current?.querySelectorAll<HTMLElement>(':is(.tv-sidebar, .tv-topbar) > button') ?? [])];
    controls[focusedControl]?.focus();
    return () => {
      focusedControl = controls.findIndex((control) => control.matches(':focus'));
    };
  }, []);
  return frame;
}

function keptQuery(variant: PageShellProps['variant'], search: string): string {
  if (variant === 'task-plan') return search;
  return new URLSearchParams(search).get('ui-preview') === '1' ? '?ui-preview=1' : '';
}

const isContacts = (page: NavSection, search: string) => page === 'messages' && new URLSearchParams(search).get('section') === 'contacts';

function defaultTitle(page: NavSection): string {
  if (page === 'themes') return '个人中心 / 界面主题';
  return [...navItems, profileItem].find((item) => item.key === page)?.title ?? '';
}

/** Pages below a section lead back to it. */
function defaultBack(page: NavSection, pathname: string): string | undefined {
  const home = page === 'themes' ? '/profile' : `/${page}`;
  const path = pathname.replace(/\/$/, '');
  return path === home || path === '/me' ? undefined : home;
}
