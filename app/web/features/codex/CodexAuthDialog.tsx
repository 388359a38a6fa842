import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import type { CodexSignInMethod, SignInAttempt } from '#web/shared/connector/codexAccess.ts';
import { type CodexLoginRequest, codexLoginEvent } from '#web/shared/connector/userRequests.ts';
import { useUserRequest } from '#web/shared/connector/useUserRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { createCodexSignIn } from './codexSignIn.ts';
import './CodexDialogs.css';

/** Signs the Codex program on this computer in when an operation finds it signed out. */
export function CodexAuthDialog() {
  const [request, finish] = useUserRequest<CodexLoginRequest>(codexLoginEvent, {
    busy: '请先完成当前 Codex 登录窗口中的操作。',
    cancelled: '已取消 Codex 登录，可再次点击连接。',
  });
  return request && <SignInDialog key={request.id} authMode={request.authMode} onFinish={finish} />;
}

interface Method {
  readonly label: string;
  readonly hint: string;
  readonly waiting: string;
  readonly action: string;
  /** Present where the user types a credential. */
  readonly field?: { readonly label: string; readonly placeholder: string };
}

const methods: Record<CodexSignInMethod, Method> = {
  browser: {
    label: 'ChatGPT 登录',
    hint: '点击下方按钮，在打开的浏览器中登录 ChatGPT，无需打开终端。',
    waiting: '请在浏览器完成登录，正在等待授权…',
    action: '打开浏览器登录',
  },
  device: {
    label: '设备验证码',
    hint: '获取一次性验证码后，打开官方登录页面完成授权。',
    waiting: '正在等待设备授权…',
    action: '获取验证码',
  },
  access_token: {
    label: '访问令牌',
    hint: '凭据仅用于这台电脑上的 Codex 登录，不上传到Telvaro服务器。请使用组织签发的访问令牌。',
    waiting: '正在验证凭据…',
    action: '验证并继续连接',
    field: { label: '企业访问令牌', placeholder: '输入 Codex 访问令牌' },
  },
  api_key: {
    label: 'API Key',
    hint: '凭据仅用于这台电脑上的 Codex 登录，不上传到Telvaro服务器。API 使用按对应账户计费。',
    waiting: '正在验证凭据…',
    action: '验证并继续连接',
    field: { label: 'OpenAI API Key', placeholder: '输入 API Key' },
  },
};

interface SignInDialogProps {
  readonly authMode: string;
  readonly onFinish: (success: boolean) => void;
}

function SignInDialog({ authMode, onFinish }: SignInDialogProps) {
  const translate = useTranslate();
  const [signIn] = useState(() => createCodexSignIn(() => onFinish(true)));
  useEffect(() => signIn.stop, [signIn]);
  const state = useController(signIn);
  const offered: readonly CodexSignInMethod[] = authMode === 'api_key' ? ['api_key'] : ['browser', 'device', 'access_token'];
  const [method, setMethod] = useState(offered[0] ?? 'browser');
  // Left to the page, so that no state of ours ever holds it.
  const credential = useRef<HTMLInputElement>(null);
  const heading = useRef<HTMLHeadingElement>(null);
  const startButton = useRef<HTMLButtonElement>(null);

  const { hint, waiting, action, field } = methods[method];
  const busy = state.phase !== 'idle';
  const cancel = () => onFinish(false);

  const start = async (event: FormEvent) => {
    event.preventDefault();
    const typed = credential.current?.value.trim() ?? '';
    if (credential.current) credential.current.value = '';
    await signIn.start(method, typed);
    focusWhenIdle(credential.current ?? startButton.current);
  };

  return (
    <ModalDialog open label={translate('登录 Codex')} onCancel={cancel} initialFocus={heading}>
      <form onSubmit={start}>
        <DialogHead
          title={translate('登录 Codex')}
          closeLabel={translate('关闭登录窗口')}
          track="features/messaging/CodexAuthDialog.finish"
          heading={heading}
          onClose={cancel}
        >
          {translate('这台电脑的 Codex 尚未登录，或登录已失效。完成后会自动继续连接。')}
        </DialogHead>
        <div className="tv-dialog-body">
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as segments. */}
          <div className="tv-segments codex-methods" role="group" aria-label={translate('登录方式')}>
            {offered.map((one) => (
              <button
                key={one}
                type="button"
                aria-pressed={one === method}
                disabled={busy}
                data-track="features/messaging/CodexAuthDialog.setMethod"
                onClick={() => {
                  setMethod(one);
                  signIn.clearError();
                }}
              >
                {translate(methods[one].label)}
              </button>
            ))}
          </div>
          {field ? (
            <label className="tv-field">
              <span className="tv-label">{translate(field.label)}</span>
              <input
                key={method}
                ref={credential}
                className="tv-input"
                type="password"
                maxLength={16_384}
                autoComplete="off"
                spellCheck={false}
                placeholder={translate(field.placeholder)}
                disabled={busy}
                data-track="features/messaging/CodexAuthDialog.input"
              />
              <span className="tv-hint">{translate(hint)}</span>
            </label>
          ) : (
            <p className="tv-hint">{translate(hint)}</p>
          )}
          {busy && (
            <p className="codex-status" role="status">
              <span className="tv-spinner" aria-hidden />
              {translate(state.phase === 'starting' ? '正在启动登录…' : waiting)}
            </p>
          )}
          {state.phase === 'pending' && method === 'device' && <DeviceCode attempt={state.attempt} />}
          {state.error && (
            <p className="tv-error" role="alert">
              {translate(state.error)}
            </p>
          )}
        </div>
        <footer className="tv-dialog-foot">
          <CommandButton text="取消" track="features/messaging/CodexAuthDialog.finish.2" onPress={cancel} />
          <button
            ref={startButton}
            className="tv-button is-primary"
            type="submit"
            disabled={busy}
            data-track="features/messaging/CodexAuthDialog.start"
          >
            {translate(busy ? '等待登录完成' : action)}
          </button>
        </footer>
      </form>
    </ModalDialog>
  );
}

/** A code typed on any other page would hand the user's account to whoever runs it. */
const deviceLoginPages = ['https://auth.openai.com/codex/device'];

function DeviceCode({ attempt: { url, deviceCode } }: { readonly attempt: SignInAttempt }) {
  const translate = useTranslate();
  if (!deviceCode || !deviceLoginPages.includes(url)) return null;
  return (
    <div className="tv-well codex-device">
      <p>
        {translate('一次性验证码：')}
        <strong>{deviceCode}</strong>
      </p>
      <a href={url} target="_blank" rel="noreferrer" data-track="features/messaging/CodexAuthDialog.a">
        {translate('打开官方登录页面')}
      </a>
    </div>
  );
}
