import { Navigate } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { LoginIntro } from '#web/features/auth/LoginIntro.tsx';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

/**
 * Goes on to another address in place of this one. The window is drawn once on the way:
 * a visitor, who ends at the sign-in page, would see what stands there already vanish and come back.
 */
export function Redirect({ to, state }: { readonly to: string; readonly state?: unknown }) {
  const translate = useTranslate();
  const { status } = useAuth();
  return (
    <>
      <Navigate to={to} state={state} replace />
      {status === 'anonymous' && (
        <div className="tv-login">
          <LoginIntro translate={translate} />
        </div>
      )}
    </>
  );
}
