import { Navigate, useLocation } from 'react-router';
import { CloudFdeDirectoryPage } from '#web/features/cloud-fde/directory/CloudFdeDirectoryPage.tsx';
import { FdeCaseWorkbenchRedirect } from '#web/features/cloud-fde/reception/FdeCaseWorkbenchRedirect.tsx';
import { FdeWorkspace, isWorkspaceView } from '#web/features/cloud-fde/workspace/FdeWorkspace.tsx';

/** The cloud FDE apart from its conversations: who offers it, and what its providers have to do. */
export default function CloudFdePage() {
  const { pathname, search } = useLocation();
  const [, caseId] = /\/cases\/(\d+)/.exec(pathname) ?? [];
  const view = new URLSearchParams(search).get('view') ?? '';
  if (caseId) return <FdeCaseWorkbenchRedirect key={caseId} caseId={caseId} />;
  // A need is not written into a form, but told to somebody.
  if (view === 'new') return <Navigate replace to="/messages?cloudFde=1" />;
  return isWorkspaceView(view) ? <FdeWorkspace key={view} view={view} /> : <CloudFdeDirectoryPage />;
}
