import { Navigate, useLocation, useParams } from 'react-router';
import { legacyRedirectTarget, legacyTaskDetailPath } from '#web/shared/navigation/legacyPaths.ts';

export function LegacyRedirect() {
  const { pathname, search } = useLocation();
  return <Navigate to={legacyRedirectTarget(pathname, search) ?? '/profile'} replace />;
}

export function LegacyTaskDetailRedirect() {
  return <Navigate to={legacyTaskDetailPath(useLocation().search)} replace />;
}

export function PublishModeRedirect({ domain }: { readonly domain: 'tasks' | 'community' }) {
  const { mode } = useParams();
  const { search } = useLocation();
  if (domain === 'tasks') return <Navigate to={{ pathname: '/tasks/publish/regular', search }} replace />;
  const query = new URLSearchParams(search);
  if (mode === 'chat') query.set('mode', 'ai');
  else query.delete('mode');
  return <Navigate to={{ pathname: '/community/publish', search: query.toString() }} replace />;
}
