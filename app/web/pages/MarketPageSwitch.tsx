import { PagePlaceholder } from './PagePlaceholder.tsx';
import { TaskMarketPage } from './TaskMarketPage.tsx';

interface MarketPageSwitchProps {
  readonly page: 'tasks' | 'capabilities' | 'agents';
  /** Takes the label of an action that the host carries out, or a text that it shows. */
  readonly onPreview: (label: string) => void;
}

export default function MarketPageSwitch({ page, onPreview }: MarketPageSwitchProps) {
  return page === 'tasks' ? <TaskMarketPage onPreview={onPreview} /> : <PagePlaceholder />;
}
