import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { AiConsentSection } from '#web/features/messaging/AiConsentSection.tsx';
import { SettingsForm } from '#web/features/profile/settings/SettingsForm.tsx';

export default function SettingsPage() {
  const { refreshProfile } = useAuth();
  return (
    <SettingsForm onTimezoneChange={refreshProfile}>
      <AiConsentSection />
    </SettingsForm>
  );
}
