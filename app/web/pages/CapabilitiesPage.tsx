import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CapabilitiesPage() {
  return <PagePlaceholder />;
}
