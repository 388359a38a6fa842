import { BrowserRouter } from 'react-router';
import type { WindowControls } from '#app/bridge.ts';
import { AgreementGateHost } from './features/agreement/AgreementGateHost.tsx';
import { AuthProvider } from './features/auth/AuthProvider.tsx';
import { DesktopTitleBar } from './layouts/DesktopTitleBar.tsx';
import { AppRoutes } from './routes/AppRoutes.tsx';
import { AnalyticsAutoCapture } from './shared/analytics/AnalyticsAutoCapture.tsx';
import { DoubleClickWatch } from './shared/ui/DoubleClickWatch.tsx';
import { BusinessDialogHost } from './shared/ui/dialogs/BusinessDialogHost.tsx';
import { KeptFocus } from './shared/ui/KeptFocus.tsx';
import { KeptPress } from './shared/ui/KeptPress.tsx';
import { ErrorBoundary } from './shared/ui/loading/ErrorBoundary.tsx';
import { PasteWatch } from './shared/ui/PasteWatch.tsx';
import { ToastHost } from './shared/ui/ToastHost.tsx';

/**
 * The layers of the window, outermost first. Those that serve only pages behind the sign-in come with `routeTable.tsx`.
 * Only a window without a frame of its own passes controls for one.
 */
export const AppRoot = ({ windowControls }: { readonly windowControls?: WindowControls }) => (
  <ErrorBoundary level="app">
    {windowControls && <DesktopTitleBar controls={windowControls} />}
    <BrowserRouter basename={import.meta.env.BASE_URL.replace(/\/$/, '')}>
      <AuthProvider>
        <AgreementGateHost />
        <AnalyticsAutoCapture />
        <KeptPress />
        <DoubleClickWatch />
        <KeptFocus />
        <PasteWatch />
        <AppRoutes />
        <div className="tv-port tv-dialog-host">
          <BusinessDialogHost />
        </div>
        <ToastHost />
      </AuthProvider>
    </BrowserRouter>
  </ErrorBoundary>
);
