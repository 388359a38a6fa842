import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function AgencySharingPage() {
  return <PagePlaceholder />;
}
