import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CapabilityPublishWorkspace(_: { mode: 'form' | 'chat' }) {
  return <PagePlaceholder />;
}
