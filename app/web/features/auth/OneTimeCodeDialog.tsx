import { type FormEvent, useRef, useState } from 'react';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { signInApi } from './signInApi.ts';
import { useFormCalls } from './useFormCalls.ts';

/** The second step of a sign-in that waits for the user. */
export interface OneTimeCodeRequest {
  readonly mfaToken: string;
  readonly onVerified: (session: Row) => void;
  readonly onCancel: () => void;
}

export function OneTimeCodeDialog({ request }: { readonly request: OneTimeCodeRequest }) {
  const translate = useTranslate();
  const { running, fault, setFault, call } = useFormCalls<'verify'>();
  const [code, setCode] = useState('');
  const input = useRef<HTMLInputElement>(null);
  const title = translate('Google 动态验证码');

  const verify = (event: FormEvent) => {
    event.preventDefault();
    if (running) return;
    if (code.length !== 6) return setFault({ text: '请输入6位动态验证码' });
    void call('verify', input.current, '验证失败', async (signal) =>
      request.onVerified(await signInApi.verifyTotp(request.mfaToken, code, signal)),
    );
  };

  return (
    <ModalDialog open label={title} onCancel={request.onCancel} initialFocus={input} busy={Boolean(running)}>
      <form onSubmit={verify} noValidate>
        <header className="tv-dialog-head">
          <h2>{title}</h2>
        </header>
        <div className="tv-dialog-body">
          <TextField
            ref={input}
            className="tv-input is-large"
            title="Google Authenticator 中的6位动态验证码"
            inputMode="numeric"
            autoComplete="one-time-code"
            error={fault?.text}
            track="features/auth/AuthProvider.input"
            value={code}
            onChange={(typed) => setCode(toDigits(typed))}
          />
        </div>
        <footer className="tv-dialog-foot">
          <CommandButton text="取消" disabled={Boolean(running)} track="features/auth/AuthProvider.setMfa" onPress={request.onCancel} />
          <CommandButton
            look="is-primary"
            text="验证并登录"
            busyText="验证中…"
            isBusy={Boolean(running)}
            track="features/auth/AuthProvider.button"
          />
        </footer>
      </form>
    </ModalDialog>
  );
}

/** A Chinese input method may type the digits in full width; authenticators show them with a blank between. */
const toDigits = (text: string) => text.normalize('NFKC').replace(/\D/g, '').slice(0, 6);
