/*
 * Renders one page for signing in, registering and resetting a password, told apart by `mode`.
 * Whoever is authenticated is redirected before any form appears; otherwise `useSignInForm` holds
 * the state that the notice, the method tabs and the credentials share. The WeChat panel is loaded
 * when its method is chosen and reports its session to `loginWithSession`. The way back, `from`
 * and `fromUserId`, lives in the router state, so the links between the three modes have to pass
 * it on.
 */
import { useState } from 'react';
import { Link, Navigate, useLocation } from 'react-router';
import { PolicyDialog } from '#web/features/agreement/PolicyDialog.tsx';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { CredentialsForm } from '#web/features/auth/CredentialsForm.tsx';
import type { LoginMethod, SignInMode } from '#web/features/auth/credentials.ts';
import { LoginIntro } from '#web/features/auth/LoginIntro.tsx';
import { LoginMethodTabs } from '#web/features/auth/LoginMethodTabs.tsx';
import { useSignInForm } from '#web/features/auth/useSignInForm.ts';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { desktopDownloadUrl } from '#web/shared/desktop/clientDownload.ts';
import { desktopBridge } from '#web/shared/desktop/desktopBridge.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { safeReturnPath } from '#web/shared/navigation/safeReturnPath.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ErrorBoundary } from '#web/shared/ui/loading/ErrorBoundary.tsx';
import { LoadingSlot, lazyPage } from '#web/shared/ui/loading/lazyPage.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import '#web/features/auth/WechatLogin.css';
import './LoginPage.css';

const WechatLogin = lazyPage(() => import('#web/features/auth/WechatLogin.tsx'));

/**
 * Its styles are imported with this page and not left to the lazy module, so it is laid out before
 * that module arrives.
 */
const wechatPlaceholder = (
  <div className="wechat-login">
    <div className="wechat-login-placeholder" />
  </div>
);

/**
 * The `Record` type demands an entry for a new mode at compile time.
 */
const headings: Record<SignInMode, { readonly eyebrow: string; readonly title: string }> = {
  login: { eyebrow: '欢迎回来', title: '登录Telvaro管家' },
  register: { eyebrow: '欢迎加入', title: '注册账号' },
  reset: { eyebrow: '账号安全', title: '找回密码' },
};

/**
 * Signing in looks up its method here, the other modes look up themselves, which is why there is
 * no `login` entry.
 */
const subtitles: Record<LoginMethod | 'register' | 'reset', string> = {
  password: '使用手机号和密码登录你的账号。',
  sms: '使用手机短信验证码登录你的账号。',
  wechat: '使用微信扫码，按手机提示完成授权登录。',
  register: '验证手机号，创建你的Telvaro账号。',
  reset: '通过手机短信验证身份，设置新的登录密码。',
};

/**
 * The type is what `PolicyDialog` is opened with; the name is the text of the link.
 */
const agreements = [
  { type: 'user-service', name: '《用户服务协议》' },
  { type: 'privacy', name: '《隐私政策》' },
];

/**
 * All hooks run before the early return below, as React needs the same hooks in each render.
 */
export default function LoginPage({ mode }: { readonly mode: SignInMode }) {
  const translate = useTranslate();
  // Nothing here navigates after a sign-in: the changed `status` renders the page again, and that
  // leads to the redirect.
  const { status, lastUserId, loginWithSession } = useAuth();
  // On a direct visit the router state is null, and it may hold anything, so it is turned into a
  // record before it is taken apart.
  const { from, fromUserId } = recordOrEmpty(useLocation().state);
  const form = useSignInForm(mode);
  // `WechatLogin` reports through this that it is at work. Like a running request of the form, it
  // locks the method tabs.
  const [wechatBusy, setWechatBusy] = useState(false);
  // The type of the agreement being shown, undefined while none is open.
  const [policy, setPolicy] = useState<string>();
  if (status === 'authenticated') {
    // Whoever signs in after somebody else does not begin on that one's page.
    const isOwnWay = !fromUserId || fromUserId === lastUserId;
    // With `fromUserId` 7 and `lastUserId` 8, `from` is dropped and `safeReturnPath` gets false.
    // Without a `fromUserId`, `from` counts for anybody. Replacing the entry keeps the browser's
    // Back from returning to the sign-in.
    return <Navigate to={safeReturnPath(isOwnWay && from)} replace />;
  }

  const { method, running, notice, isWarning } = form;
  const { eyebrow, title } = headings[mode];
  const isDesktop = Boolean(desktopBridge());
  const isLogin = mode === 'login';
  return (
    <main className={`tv-login${isDesktop ? ' is-desktop' : ''}`}>
      <LoginIntro translate={translate} />
      <section className="tv-login-form">
        <header>
          {!isLogin && <PageBack to="/login" state={{ from, fromUserId }} label="返回登录" />}
          <small className="tv-muted">{translate(eyebrow)}</small>
          <h1>{translate(title)}</h1>
          <p className="tv-muted">{translate(subtitles[isLogin ? method : mode])}</p>
          <p className={`login-notice ${isWarning ? 'is-warning' : ''}`} role="status">
            {translate(notice)}
          </p>
        </header>
        {isLogin && <LoginMethodTabs method={method} disabled={Boolean(running) || wechatBusy} onChoose={form.chooseMethod} />}
        <div id="login-panel" role={isLogin ? 'tabpanel' : undefined}>
          <CredentialsForm mode={mode} form={form} agreements={<AgreementLinks onOpen={setPolicy} />} />
          {method === 'wechat' && (
            <ErrorBoundary>
              <LoadingSlot placeholder={wechatPlaceholder}>
                <WechatLogin onLogin={loginWithSession} onBusy={setWechatBusy} onSms={() => form.chooseMethod('sms')} />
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
              <Link to="/register" state={{ from, fromUserId }} data-track="pages/LoginPage.Link.2">
                {translate('注册账号')}
              </Link>
              <Link to="/forgot-password" state={{ from, fromUserId }} data-track="pages/LoginPage.Link.3">
                {translate('忘记密码？')}
              </Link>
            </>
          )}
        </nav>
        <footer className="tv-hint">
          {translate('请妥善保管密码与短信验证码')}
          {isLogin && !isDesktop && (
            <p>
              <a href={desktopDownloadUrl} download data-track="pages/LoginPage.a">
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

/**
 * Goes into `CredentialsForm` as a finished element, while the choice is kept by the page. So the
 * dialog is rendered at the end of `main`, outside the form.
 */
function AgreementLinks({ onOpen }: { readonly onOpen: (type: string) => void }) {
  return agreements.map(({ type, name }) => (
    <CommandButton key={type} look="is-link" text={name} track="pages/LoginPage.showPolicy" onPress={() => onOpen(type)} />
  ));
}
