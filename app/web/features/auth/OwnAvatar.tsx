import { pickText } from '#web/shared/api/answerReaders.ts';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { profileDisplayName, useAuth } from './AuthProvider.tsx';

/** The picture of whoever is signed in. */
export function OwnAvatar() {
  const { profile } = useAuth();
  return <UserAvatar src={pickText(profile ?? {}, 'avatarUrl', 'avatar')} name={profileDisplayName(profile)} />;
}
