import { DataRights } from '#web/features/profile/rights/DataRights.tsx';

export default function DataRightsPage() {
  return <DataRights />;
}
