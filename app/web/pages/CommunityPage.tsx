import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CommunityPage() {
  return <PagePlaceholder />;
}
