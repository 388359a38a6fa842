import { Navigate, Outlet, useLocation } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { AuthSessionLoading } from '#web/shared/ui/AuthSessionLoading.tsx';

export function RequireSignIn() {
  const { status } = useAuth();
  const { pathname, search } = useLocation();
  if (status === 'checking') return <AuthSessionLoading />;
  if (status === 'anonymous' && !isPublic(pathname, search)) return <Navigate to="/login" state={{ from: pathname + search }} replace />;
  return <Outlet />;
}

/** Visitors may look at the capability market and at single capabilities, not at a user's own lists in it. */
function isPublic(path: string, search: string): boolean {
  const view = new URLSearchParams(search).get('view');
  return /^\/capabilities\/\d+\/?$/.test(path) || (/^\/capabilities\/?$/.test(path) && view !== 'mine' && view !== 'appointments');
}
