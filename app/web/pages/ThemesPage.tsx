import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function ThemesPage() {
  return <PagePlaceholder />;
}
