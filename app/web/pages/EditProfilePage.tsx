import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { ProfileForm } from '#web/features/profile/edit/ProfileForm.tsx';
import { ProfileSubpage } from './ProfileSubpage.tsx';

export default function EditProfilePage() {
  const { refreshProfile } = useAuth();
  return (
    <ProfileSubpage text="资料用于任务协作、能力展示和社区交流。">
      <ProfileForm onSaved={refreshProfile} />
    </ProfileSubpage>
  );
}
