import { WalletOverview } from '#web/features/wallet/WalletOverview.tsx';

export default function WalletPage() {
  return <WalletOverview />;
}
