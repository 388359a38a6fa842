import { AgentMarketPage } from './AgentMarketPage.tsx';
import { CapabilityMarketPage } from './CapabilityMarketPage.tsx';
import { TaskMarketPage } from './TaskMarketPage.tsx';

interface MarketPageSwitchProps {
  readonly page: 'tasks' | 'capabilities' | 'agents';
  /** Takes the label of an action that the host carries out, or a text that it shows. */
  readonly onPreview: (label: string) => void;
}

const pages = { tasks: TaskMarketPage, capabilities: CapabilityMarketPage, agents: AgentMarketPage };

export default function MarketPageSwitch({ page, onPreview }: MarketPageSwitchProps) {
  const Page = pages[page];
  return <Page onPreview={onPreview} />;
}
