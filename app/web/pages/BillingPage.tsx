import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function BillingPage() {
  return <PagePlaceholder />;
}
