import { Bot, CircleUser, ClipboardList, Coins, Headset, IdCard, type LucideIcon, Menu, MessagesSquare, Newspaper } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { profileDisplayName, useAuth } from '#web/features/auth/AuthProvider.tsx';
import { type NavSection, navItems, navigateToSection } from '#web/shared/navigation/sections.ts';
import { PageBack, PageBackSlotContext } from '#web/shared/ui/PageBack.tsx';
import { topbarPageActionsId } from '#web/shared/ui/TopbarPageActions.tsx';
import './PageShell.css';

interface PageShellProps {
  readonly page: NavSection;
  readonly title?: string;
  readonly backTo?: string;
  readonly children: ReactNode;
}

const icons: Partial<Record<NavSection, LucideIcon>> = {
  messages: MessagesSquare,
  tasks: ClipboardList,
  capabilities: IdCard,
  agents: Bot,
  community: Newspaper,
  'cloud-fde': Headset,
  billing: Coins,
  profile: CircleUser,
};

const profileItem = { key: 'profile', title: '个人中心' } as const;

/** The frame of every signed-in page: sidebar, top bar and the page itself. */
export function PageShell({ page, title, backTo, children }: PageShellProps) {
  const { pathname, search } = useLocation();
  const { profile } = useAuth();
  const [backSlot, setBackSlot] = useState<HTMLElement | null>(null);
  const [menuOpen, setMenuOpen] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the menu closes whenever the address changes.
  useEffect(() => setMenuOpen(false), [pathname, search]);

  const current = page === 'themes' ? 'profile' : page;
  const back = backTo ?? defaultBack(page, pathname);
  const name = profileDisplayName(profile);
  return (
    <main className={`workbench main-pages-shell${page === 'messages' ? ' is-message-shell' : ''}`}>
      <nav className="tv-sidebar" aria-label="主导航">
        <div className="tv-brand">
          <img src="/assets/design/brand-r.png" alt="" />
          <span>Telvaro管家</span>
        </div>
        {navItems.map((item) => (
          <NavButton key={item.key} item={item} current={current} track="layouts/PageShell.go" />
        ))}
        <button
          className="tv-account"
          type="button"
          aria-current={current === 'profile' ? 'page' : undefined}
          data-track="layouts/PageShell.navigateToSection"
          onClick={() => navigateToSection('profile')}
        >
          <span className="tv-avatar" aria-hidden="true">
            {name.slice(0, 1)}
          </span>
          <span>
            <strong className="tv-cut">{name}</strong>
            <small>个人中心</small>
          </span>
        </button>
      </nav>
      <header className="tv-topbar">
        <span ref={setBackSlot} className="page-back-slot" />
        {back && <PageBack to={back} />}
        <h1>{title ?? defaultTitle(page)}</h1>
        <div id={topbarPageActionsId} />
        <button
          className="tv-button is-quiet is-icon tv-menu-toggle"
          type="button"
          aria-label="查看主导航"
          aria-expanded={menuOpen}
          data-track="layouts/PageShell.setMenuOpen"
          onClick={() => setMenuOpen(!menuOpen)}
        >
          <Menu className="tv-icon" aria-hidden />
        </button>
      </header>
      <nav className={`tv-mobile-nav${menuOpen ? ' is-open' : ''}`} aria-label="页面导航">
        {[...navItems, profileItem].map((item) => (
          <NavButton key={item.key} item={item} current={current} track="layouts/PageShell.go.2" />
        ))}
      </nav>
      <div className="tv-page">
        <PageBackSlotContext value={backSlot}>{children}</PageBackSlotContext>
      </div>
    </main>
  );
}

interface NavButtonProps {
  readonly item: { readonly key: NavSection; readonly title: string };
  readonly current: NavSection;
  readonly track: string;
}

function NavButton({ item, current, track }: NavButtonProps) {
  const Icon = icons[item.key];
  return (
    <button
      type="button"
      aria-current={item.key === current ? 'page' : undefined}
      data-track={track}
      onClick={() => navigateToSection(item.key)}
    >
      {Icon && <Icon className="tv-icon" aria-hidden />}
      <span>{item.title}</span>
    </button>
  );
}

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
