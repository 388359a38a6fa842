/*
 * Passes the mobile number of the signed-in profile to the agency applications; a missing profile
 * is read as an empty record.
 */
import { AgencyApplications } from '#web/features/agency/application/AgencyApplications.tsx';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

export default function AgencyApplyPage() {
  const { profile } = useAuth();
  return <AgencyApplications mobile={pickText(recordOrEmpty(profile), 'mobile')} />;
}
