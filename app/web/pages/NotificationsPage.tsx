import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function NotificationsPage() {
  return <PagePlaceholder />;
}
