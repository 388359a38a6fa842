import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function AgencyApplyPage() {
  return <PagePlaceholder />;
}
