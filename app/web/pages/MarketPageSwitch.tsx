import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function MarketPageSwitch(_: { page: 'tasks' | 'capabilities' | 'agents'; onPreview: (label: string) => void }) {
  return <PagePlaceholder />;
}
