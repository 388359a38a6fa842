import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskDisputePage() {
  return <PagePlaceholder />;
}
