import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function WalletPage() {
  return <PagePlaceholder />;
}
