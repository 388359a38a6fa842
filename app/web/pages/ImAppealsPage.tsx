import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function ImAppealsPage() {
  return <PagePlaceholder />;
}
