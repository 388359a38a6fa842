import { ListChecks, ShieldCheck } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { Link, Navigate, useLocation } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { desktopDownloadUrl } from '#web/shared/desktop/clientDownload.ts';
import { desktopBridge } from '#web/shared/desktop/desktopBridge.ts';
import { safeReturnPath } from '#web/shared/navigation/safeReturnPath.ts';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';

type LoginMode = 'login' | 'register' | 'reset';

const headings: Record<LoginMode, { readonly eyebrow: string; readonly title: string; readonly text: string }> = {
  login: { eyebrow: '欢迎回来', title: '登录Telvaro管家', text: '使用手机号和密码登录你的账号。' },
  register: { eyebrow: '欢迎加入', title: '注册账号', text: '这个页面还没有开放，请先用已有账号登录。' },
  reset: { eyebrow: '账号安全', title: '找回密码', text: '这个页面还没有开放，请先用已有密码登录。' },
};

export default function LoginPage({ mode }: { readonly mode: LoginMode }) {
  const { status } = useAuth();
  const { state } = useLocation();
  const isDesktop = Boolean(desktopBridge());
  const { eyebrow, title, text } = headings[mode];
  if (status === 'authenticated') return <Navigate to={safeReturnPath(state?.from)} replace />;
  return (
    <main className={`tv-login${isDesktop ? ' is-desktop' : ''}`}>
      <LoginIntro />
      <section className="tv-login-form">
        <header>
          <small className="tv-muted">{eyebrow}</small>
          <h1>{title}</h1>
          <p className="tv-muted">{text}</p>
        </header>
        {mode === 'login' && <PasswordForm />}
        <nav>
          <Link to="/capabilities" data-track="pages/LoginPage.Link">
            暂不登录，继续浏览
          </Link>
          {mode === 'login' ? (
            <>
              <Link to="/register" data-track="pages/LoginPage.Link.2">
                注册账号
              </Link>
              <Link to="/forgot-password" data-track="pages/LoginPage.Link.3">
                忘记密码？
              </Link>
            </>
          ) : (
            <Link to="/login" data-track="pages/LoginPage.Link.4">
              返回登录
            </Link>
          )}
        </nav>
        <footer className="tv-hint">
          请妥善保管密码与短信验证码
          {mode === 'login' && !isDesktop && (
            <p>
              <a href={desktopDownloadUrl} data-track="pages/LoginPage.a">
                下载客户端
              </a>{' '}
              Windows 64 位
            </p>
          )}
        </footer>
      </section>
    </main>
  );
}

function PasswordForm() {
  const { login } = useAuth();
  const [mobile, setMobile] = useState('');
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');
  const [submitting, setSubmitting] = useState(false);

  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (submitting) return;
    if (!/^1\d{10}$/.test(mobile.trim())) return setError('请输入正确的 11 位手机号');
    if (!password) return setError('请输入账户密码');
    const submitter = event.currentTarget.querySelector('button');
    setSubmitting(true);
    setError('');
    try {
      await login(mobile.trim(), password);
    } catch (failure) {
      setError((failure instanceof Error && failure.message) || '操作失败，请稍后重试');
      focusWhenIdle(submitter);
    } finally {
      setSubmitting(false);
    }
  };

  return (
    <form onSubmit={submit} noValidate data-track="pages/LoginPage.submitForm">
      <label className="tv-field">
        <span className="tv-label">手机号</span>
        <input
          className="tv-input is-large"
          type="tel"
          name="mobile"
          maxLength={11}
          autoComplete="username"
          placeholder="请输入手机号"
          data-track="pages/LoginPage.input"
          value={mobile}
          onChange={(event) => setMobile(event.target.value)}
        />
      </label>
      <label className="tv-field">
        <span className="tv-label">密码</span>
        <input
          className="tv-input is-large"
          type="password"
          name="password"
          autoComplete="current-password"
          placeholder="请输入密码"
          data-track="pages/LoginPage.input.2"
          value={password}
          onChange={(event) => setPassword(event.target.value)}
        />
      </label>
      {error && (
        <p className="tv-error" role="alert">
          {error}
        </p>
      )}
      <button className="tv-button is-primary is-large is-block" type="submit" disabled={submitting} data-track="pages/LoginPage.button">
        {submitting && <span className="tv-spinner" aria-hidden="true" />}
        {submitting ? '正在提交' : '登录工作台'}
      </button>
    </form>
  );
}

const LoginIntro = () => (
  <section className="tv-login-intro">
    <svg className="tv-login-art" aria-hidden="true" viewBox="0 0 600 360" fill="none" stroke="currentColor" strokeLinecap="round">
      <path
        strokeWidth="1.25"
        opacity=".34"
        d="M-8 -6C90 -6 96 236 190 236S300 180 412 180M-8 34C90 34 96 120 190 120S300 180 412 180M-8 92C90 92 96 300 190 300S300 180 412 180M-8 128C90 128 96 46 190 46S300 180 412 180M-8 176C90 176 96 222 190 222S300 180 412 180M-8 214C90 214 96 92 190 92S300 180 412 180M-8 262C90 262 96 150 190 150S300 180 412 180M-8 318C90 318 96 276 190 276S300 180 412 180M-8 366C90 366 96 60 190 60S300 180 412 180"
      />
      <path strokeWidth="3" d="M412 180H592" />
      <circle cx="600" cy="180" r="7" fill="currentColor" stroke="none" />
    </svg>
    <div>
      <div className="tv-brand">
        <img src="/assets/design/brand-r.png" alt="" />
        <span>Telvaro管家</span>
      </div>
      <h2>把复杂业务变成清晰的下一步</h2>
      <ul>
        <li>
          <ShieldCheck className="tv-icon" aria-hidden />
          安全登录，安心协作
        </li>
        <li>
          <ListChecks className="tv-icon" aria-hidden />
          统一责任与下一步
        </li>
      </ul>
    </div>
  </section>
);
