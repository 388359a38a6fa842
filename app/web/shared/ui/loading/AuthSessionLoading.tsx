import './loading.css';

export const AuthSessionLoading = () => (
  <main className="auth-session-loading" role="status" aria-live="polite" aria-busy="true">
    <span className="tv-spinner" aria-hidden="true" />
    <span>加载中…</span>
  </main>
);
