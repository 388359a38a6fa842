import type { ReactNode } from 'react';
import { type RouteObject, useLocation, useRoutes } from 'react-router';
import LoginPage from '#web/pages/LoginPage.tsx';
import { AuthSessionLoading } from '#web/shared/ui/loading/AuthSessionLoading.tsx';
import { ErrorBoundary } from '#web/shared/ui/loading/ErrorBoundary.tsx';
import { LoadingSlot, lazyPage } from '#web/shared/ui/loading/lazyPage.tsx';
import { Redirect } from './Redirect.tsx';
import { RequireSignIn } from './RequireSignIn.tsx';
import { useOutsideLinks } from './useOutsideLinks.ts';

export function AppRoutes() {
  useOutsideLinks();
  return useRoutes(openRoutes);
}

/** Everything behind the sign-in, with the frame around it. Whoever has to sign in first does not wait for it. */
const GuardedRoutes = lazyPage(() => import('./routeTable.tsx'));

export const openRoutes: RouteObject[] = [
  { path: '/login', element: <OpenRoute child={<LoginPage mode="login" />} /> },
  { path: '/register', element: <OpenRoute child={<LoginPage mode="register" />} /> },
  { path: '/forgot-password', element: <OpenRoute child={<LoginPage mode="reset" />} /> },
  { path: '/', element: <Redirect to="/messages" /> },
  {
    element: <RequireSignIn />,
    children: [
      {
        path: '*',
        element: (
          <ErrorBoundary>
            <LoadingSlot placeholder={<AuthSessionLoading />}>
              <GuardedRoutes />
            </LoadingSlot>
          </ErrorBoundary>
        ),
      },
    ],
  },
];

/** A page that needs no sign-in. It is not keyed by the account: signing in happens on it. */
function OpenRoute({ child }: { readonly child: ReactNode }) {
  const { pathname } = useLocation();
  return <ErrorBoundary key={pathname}>{child}</ErrorBoundary>;
}
