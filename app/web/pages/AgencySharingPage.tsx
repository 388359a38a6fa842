/*
 * Shows the agency sharing feature as a page, without input of its own.
 */
import { AgencySharing } from '#web/features/agency/sharing/AgencySharing.tsx';

export default function AgencySharingPage() {
  return <AgencySharing />;
}
