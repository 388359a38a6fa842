import { ListChecks, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { Link, Navigate, useLocation } from 'react-router';
import { PolicyDialog } from '#web/features/agreement/PolicyDialog.tsx';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { CredentialsForm } from '#web/features/auth/CredentialsForm.tsx';
import type { LoginMethod, SignInMode } from '#web/features/auth/credentials.ts';
import { LoginMethodTabs } from '#web/features/auth/LoginMethodTabs.tsx';
import { useSignInForm } from '#web/features/auth/useSignInForm.ts';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { assetUrl } from '#web/shared/appearance/assetUrl.ts';
import { desktopDownloadUrl } from '#web/shared/desktop/clientDownload.ts';
import { desktopBridge } from '#web/shared/desktop/desktopBridge.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { safeReturnPath } from '#web/shared/navigation/safeReturnPath.ts';
import { ErrorBoundary } from '#web/shared/ui/ErrorBoundary.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { LoadingSlot, pageUnit } from '#web/shared/ui/pageUnit.tsx';
import '#web/features/auth/WechatLogin.css';
import './LoginPage.css';

const WechatLogin = pageUnit(() => import('#web/features/auth/WechatLogin.tsx'));

const wechatPlaceholder = (
  <div className="wechat-login">
    <div className="wechat-login-placeholder" />
  </div>
);

const headings: Record<SignInMode, { readonly eyebrow: string; readonly title: string }> = {
  login: { eyebrow: '欢迎回来', title: '登录Telvaro管家' },
  register: { eyebrow: '欢迎加入', title: '注册账号' },
  reset: { eyebrow: '账号安全', title: '找回密码' },
};

const subtitles: Record<LoginMethod | 'register' | 'reset', string> = {
  password: '使用手机号和密码登录你的账号。',
  sms: '使用手机短信验证码登录你的账号。',
  wechat: '使用微信扫码，按手机提示完成授权登录。',
  register: '验证手机号，创建你的Telvaro账号。',
  reset: '通过手机短信验证身份，设置新的登录密码。',
};

const agreements = [
  { type: 'user-service', name: '《用户服务协议》' },
  { type: 'privacy', name: '《隐私政策》' },
];

export default function LoginPage({ mode }: { readonly mode: SignInMode }) {
  const translate = useTranslate();
  const { status, loginWithSession } = useAuth();
  const { from } = recordOrEmpty(useLocation().state);
  const form = useSignInForm(mode);
  const [wechatBusy, setWechatBusy] = useState(false);
  const [policy, setPolicy] = useState<string>();
  if (status === 'authenticated') return <Navigate to={safeReturnPath(from)} replace />;

  const { method, running, notice } = form;
  const { eyebrow, title } = headings[mode];
  const isDesktop = Boolean(desktopBridge());
  const isLogin = mode === 'login';
  return (
    <main className={`tv-login${isDesktop ? ' is-desktop' : ''}`}>
      <LoginIntro />
      <section className="tv-login-form">
        <header>
          {!isLogin && <PageBack to="/login" state={{ from }} label="返回登录" />}
          <small className="tv-muted">{translate(eyebrow)}</small>
          <h1>{translate(title)}</h1>
          <p className="tv-muted">{translate(subtitles[isLogin ? method : mode])}</p>
          <p className="login-notice" role="status">
            {translate(notice)}
          </p>
        </header>
        {isLogin && <LoginMethodTabs method={method} disabled={Boolean(running) || wechatBusy} onChoose={form.chooseMethod} />}
        <div id="login-panel" role={isLogin ? 'tabpanel' : undefined}>
          <CredentialsForm mode={mode} form={form} agreements={<AgreementLinks onOpen={setPolicy} />} />
          {method === 'wechat' && (
            <ErrorBoundary>
              <LoadingSlot placeholder={wechatPlaceholder}>
                <WechatLogin onLogin={loginWithSession} onBusy={setWechatBusy} />
              </LoadingSlot>
            </ErrorBoundary>
          )}
        </div>
        <nav>
          <Link to="/capabilities" data-track="pages/LoginPage.Link">
            {translate('暂不登录，继续浏览')}
          </Link>
          {isLogin && (
            <>
              <Link to="/register" state={{ from }} data-track="pages/LoginPage.Link.2">
                {translate('注册账号')}
              </Link>
              <Link to="/forgot-password" state={{ from }} data-track="pages/LoginPage.Link.3">
                {translate('忘记密码？')}
              </Link>
            </>
          )}
        </nav>
        <footer className="tv-hint">
          {translate('请妥善保管密码与短信验证码')}
          {isLogin && !isDesktop && (
            <p>
              <a href={desktopDownloadUrl} data-track="pages/LoginPage.a">
                {translate('下载客户端')}
              </a>{' '}
              {translate('Windows 64 位')}
            </p>
          )}
        </footer>
      </section>
      {policy && <PolicyDialog type={policy} onClose={() => setPolicy(undefined)} />}
    </main>
  );
}

function AgreementLinks({ onOpen }: { readonly onOpen: (type: string) => void }) {
  const translate = useTranslate();
  return agreements.map(({ type, name }) => (
    <button key={type} className="tv-button is-link" type="button" data-track="pages/LoginPage.showPolicy" onClick={() => onOpen(type)}>
      {translate(name)}
    </button>
  ));
}

function LoginIntro() {
  const translate = useTranslate();
  return (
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
          <img src={assetUrl('assets/design/brand-r.png')} alt="" />
          <span>{translate('Telvaro管家')}</span>
        </div>
        <h2>{translate('把复杂业务变成清晰的下一步')}</h2>
        <ul>
          <li>
            <ShieldCheck className="tv-icon" aria-hidden />
            {translate('安全登录，安心协作')}
          </li>
          <li>
            <ListChecks className="tv-icon" aria-hidden />
            {translate('统一责任与下一步')}
          </li>
        </ul>
      </div>
    </section>
  );
}
