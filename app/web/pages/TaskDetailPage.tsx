import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskDetailPage() {
  return <PagePlaceholder />;
}
