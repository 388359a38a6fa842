import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function SettingsPage() {
  return <PagePlaceholder />;
}
