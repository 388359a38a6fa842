import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function IdentityVerifyPage() {
  return <PagePlaceholder />;
}
