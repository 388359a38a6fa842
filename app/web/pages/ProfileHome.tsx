import type { Appearance } from '#web/shared/appearance/appearance.ts';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function ProfileHome(_: { appearance: Appearance; onPreview: (label: string) => void }) {
  return <PagePlaceholder />;
}
