import { Outlet, useLocation } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { isPublicPage } from '#web/shared/navigation/isPublicPage.ts';
import { AuthSessionLoading } from '#web/shared/ui/loading/AuthSessionLoading.tsx';
import { Redirect } from './Redirect.tsx';

export function RequireSignIn() {
  const { status } = useAuth();
  const { pathname, search } = useLocation();
  if (status === 'checking') return <AuthSessionLoading />;
  if (status === 'anonymous' && !isPublicPage(pathname, search)) return <Redirect to="/login" state={{ from: pathname + search }} />;
  return <Outlet />;
}
