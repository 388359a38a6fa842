import { Navigate, Outlet, useLocation } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { isPublicPage } from '#web/shared/navigation/isPublicPage.ts';
import { AuthSessionLoading } from '#web/shared/ui/AuthSessionLoading.tsx';

export function RequireSignIn() {
  const { status } = useAuth();
  const { pathname, search } = useLocation();
  if (status === 'checking') return <AuthSessionLoading />;
  if (status === 'anonymous' && !isPublicPage(pathname, search))
    return <Navigate to="/login" state={{ from: pathname + search }} replace />;
  return <Outlet />;
}
