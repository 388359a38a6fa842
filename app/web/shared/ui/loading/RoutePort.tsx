import type { ReactNode } from 'react';
import { useLocation } from 'react-router';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { ErrorBoundary } from './ErrorBoundary.tsx';
import { LoadingSkeleton } from './LoadingSkeleton.tsx';
import { LoadingSlot } from './lazyPage.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

interface RoutePortProps {
  /** The page is the messages workspace, which fills the window. */
  readonly workspace?: boolean;
  /** The page stays when another account signs in. It drops the data of the old account by itself, and keeps the rest. */
  readonly outlivesAccount?: boolean;
  /** Names an editor that stays mounted while its path changes. */
  readonly editorKey?: string;
  readonly children: ReactNode;
}

/** Holds one page and mounts it afresh for each path and, by default, for each account, so that no account's data outlives it. */
export function RoutePort({ workspace = false, outlivesAccount = false, editorKey, children }: RoutePortProps) {
  const { pathname } = useLocation();
  const userId = useCurrentUserId();
  return (
    <div key={`${outlivesAccount ? '' : userId}:${editorKey ?? pathname}`} className={workspace ? 'tv-port tv-port-workspace' : 'tv-port'}>
      <div className="tv-port-content">
        <ErrorBoundary>
          <LoadingSlot placeholder={workspace ? <LoadingSkeleton variant="workbench" /> : <PagePlaceholder />}>{children}</LoadingSlot>
        </ErrorBoundary>
      </div>
    </div>
  );
}
