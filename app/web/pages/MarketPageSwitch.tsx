import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function MarketPageSwitch(_: { page: 'tasks' | 'capabilities' | 'agents' }) {
  return <PagePlaceholder />;
}
