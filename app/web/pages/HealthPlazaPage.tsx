import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function HealthPlazaPage() {
  return <PagePlaceholder />;
}
