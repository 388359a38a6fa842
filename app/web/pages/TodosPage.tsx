import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TodosPage() {
  return <PagePlaceholder />;
}
