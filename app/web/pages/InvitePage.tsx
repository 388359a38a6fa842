import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function InvitePage() {
  return <PagePlaceholder />;
}
