import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskNodeSettlementPage() {
  return <PagePlaceholder />;
}
