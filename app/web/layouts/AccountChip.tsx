import { useLocation } from 'react-router';
import { profileDisplayName, useAuth } from '#web/features/auth/AuthProvider.tsx';
import { pickText } from '#web/shared/api/answerReaders.ts';
import { assetUrl } from '#web/shared/appearance/assetUrl.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';

interface AccountChipProps {
  /** Show a made-up person while the address asks for the design preview. */
  readonly allowDesignIdentity?: boolean;
}

/** Who is signed in. */
export function AccountChip({ allowDesignIdentity = true }: AccountChipProps) {
  const translate = useTranslate();
  const { status, profile } = useAuth();
  const { search } = useLocation();
  const isPreview = allowDesignIdentity && new URLSearchParams(search).get('ui-preview') === '1';
  // Whoever is signed in stays so while the profile cannot be read.
  const nameless = translate(status === 'authenticated' ? '已登录' : '未登录');
  const name = isPreview ? '林沐' : profile ? profileDisplayName(profile) : nameless;
  const picture = isPreview ? assetUrl('assets/design/avatar-default.png') : pickText(profile ?? {}, 'avatarUrl', 'avatar');
  return (
    <>
      <UserAvatar src={picture} name={name} />
      <span>
        <strong className="tv-cut">{name}</strong>
        <small>{translate('个人中心')}</small>
      </span>
    </>
  );
}
