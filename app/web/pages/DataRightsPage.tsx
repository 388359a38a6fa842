import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function DataRightsPage() {
  return <PagePlaceholder />;
}
