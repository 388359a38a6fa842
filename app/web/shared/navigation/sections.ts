import { useLocation, useSearchParams } from 'react-router';

export type NavSection = 'messages' | 'tasks' | 'capabilities' | 'agents' | 'community' | 'cloud-fde' | 'billing' | 'profile' | 'themes';

export const navItems = [
  { key: 'messages', title: '工作台' },
  { key: 'tasks', title: '任务市场' },
  { key: 'capabilities', title: '能力市场' },
  { key: 'agents', title: '智能市场' },
  { key: 'community', title: 'Telvaro社区' },
  { key: 'cloud-fde', title: '云 FDE' },
  { key: 'billing', title: '套餐与积分' },
] as const satisfies readonly { key: NavSection; title: string }[];

/** The views of the four markets; the first of each is its default. */
export const sectionTabLabels = {
  tasks: { market: '任务市场', mine: '我的任务', undertaken: '我承接的' },
  capabilities: { market: '能力市场', mine: '我的能力卡', appointments: '我的预约' },
  agents: { market: '智能体市场', mine: '我的智能体', orders: '服务订单' },
  community: { feed: '公开 Feed', mine: '我的帖子', comments: '我的评论', reports: '我的举报' },
} as const satisfies Partial<Record<NavSection, Record<string, string>>>;

export type MarketSection = keyof typeof sectionTabLabels;

export function sectionTabLabel(section: MarketSection, key: string | null | undefined): string {
  const tabs = Object.entries(sectionTabLabels[section]);
  return (tabs.find(([tab]) => tab === key) ?? tabs[0])?.[1] ?? '';
}

export const sectionTabKey = (section: MarketSection, label: string): string =>
  Object.entries(sectionTabLabels[section]).find(([, tabLabel]) => tabLabel === label)?.[0] ?? '';

/** The tab that the address names, and a way to open one. */
export function useViewParam(section: MarketSection): [tab: string, openTab: (label: string) => void] {
  const [query, setQuery] = useSearchParams();
  const tab = sectionTabLabel(section, query.get('view'));
  const openTab = (label: string) => {
    query.set('view', sectionTabKey(section, label));
    // Pressing the open tab again begins it anew, but adds no step for the back button.
    setQuery(query, { replace: label === tab });
  };
  return [tab, openTab];
}

const sectionRoots: readonly [root: string, section: NavSection][] = [
  ['/billing', 'billing'],
  ['/cloud-fde', 'cloud-fde'],
  ['/profile', 'profile'],
  ['/me', 'profile'],
  ['/tasks', 'tasks'],
  ['/capabilities', 'capabilities'],
  ['/agents', 'agents'],
  ['/community', 'community'],
];

export function navSectionOf(path: string, base = '/'): NavSection {
  const prefix = base.replace(/\/$/, '');
  const inner = (path.startsWith(`${prefix}/`) ? path.slice(prefix.length) : path).replace(/\/+$/, '');
  if (inner === '/profile/themes') return 'themes';
  return sectionRoots.find(([root]) => inner === root || inner.startsWith(`${root}/`))?.[1] ?? 'messages';
}

export const useNavSection = (): NavSection => navSectionOf(useLocation().pathname);

export function navigateToSection(section: NavSection): void {
  goTo(section === 'themes' ? '/profile/themes' : `/${section}`);
}

/** Shows another address of the app, as a link would, and also works outside the router. */
export function goTo(address: string): void {
  if (location.pathname + location.search !== address) history.pushState(null, '', address);
  // Makes the router read the address again.
  window.dispatchEvent(new PopStateEvent('popstate'));
}
