import { Menu } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { assetUrl } from '#web/shared/appearance/assetUrl.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { sectionIcons } from '#web/shared/navigation/sectionIcons.ts';
import { type NavSection, navItems, navigateToSection } from '#web/shared/navigation/sections.ts';
import { AccountChip } from './AccountChip.tsx';

export const profileItem = { key: 'profile', title: '个人中心' } as const;

interface NavigationProps {
  readonly current: NavSection;
  readonly onGo: (section: NavSection) => void;
}

/** The plain form, beside pages on which one writes for long, has no account button. */
export function Sidebar({ current, onGo, plain }: NavigationProps & { readonly plain: boolean }) {
  const translate = useTranslate();
  return (
    <nav className="tv-sidebar" aria-label={translate('主导航')}>
      <div className="tv-brand">
        <img src={assetUrl('assets/design/brand-r.png')} alt="" />
        <span>{translate('Telvaro管家')}</span>
      </div>
      <NavButtons items={plain ? [...navItems, profileItem] : navItems} track="layouts/PageShell.go" current={current} onGo={onGo} />
      {!plain && (
        <button
          className="tv-account"
          type="button"
          aria-current={current === 'profile' ? 'page' : undefined}
          data-track="layouts/PageShell.navigateToSection"
          onClick={() => navigateToSection('profile')}
        >
          <AccountChip />
        </button>
      )}
    </nav>
  );
}

const mobileNavigationId = 'mobile-navigation';

export function MobileNavigationToggle() {
  const name = useTranslate()('查看主导航');
  return (
    <button
      className="tv-button is-quiet is-icon tv-menu-toggle"
      type="button"
      aria-label={name}
      title={name}
      popoverTarget={mobileNavigationId}
      data-track="layouts/PageShell.popoverTarget"
    >
      <Menu className="tv-icon" aria-hidden />
    </button>
  );
}

/** Opened by the button above. */
export function MobileNavigation({ current, onGo }: NavigationProps) {
  const translate = useTranslate();
  const { pathname, search } = useLocation();
  const menu = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it closes whenever the address changes.
  useEffect(() => menu.current?.hidePopover(), [pathname, search]);

  const go = (section: NavSection) => {
    menu.current?.hidePopover();
    onGo(section);
  };
  return (
    <nav ref={menu} id={mobileNavigationId} popover="auto" className="tv-mobile-nav is-open" aria-label={translate('页面导航')}>
      <NavButtons items={[...navItems, profileItem]} track="layouts/PageShell.go.2" current={current} onGo={go} />
    </nav>
  );
}

interface NavButtonsProps extends NavigationProps {
  readonly items: readonly { readonly key: NavSection; readonly title: string }[];
  readonly track: string;
}

function NavButtons({ items, track, current, onGo }: NavButtonsProps) {
  const translate = useTranslate();
  return items.map(({ key, title }) => {
    const Icon = sectionIcons[key];
    return (
      <button key={key} type="button" aria-current={key === current ? 'page' : undefined} data-track={track} onClick={() => onGo(key)}>
        <Icon className="tv-icon" aria-hidden />
        <span>{translate(title)}</span>
      </button>
    );
  });
}
