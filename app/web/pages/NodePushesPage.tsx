import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function NodePushesPage() {
  return <PagePlaceholder />;
}
