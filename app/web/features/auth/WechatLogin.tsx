import { QRCodeSVG } from 'qrcode.react';
import { useEffect, useState } from 'react';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { signInApi } from './signInApi.ts';
import { createWechatQrLogin, type WechatQrTicket, type WechatQrView } from './wechatQrLogin.ts';
import './WechatLogin.css';

interface WechatLoginProps {
  readonly onLogin: (answer: Row, signal: AbortSignal) => Promise<void>;
  /** Between the confirmation on the phone and the end of the sign-in. */
  readonly onBusy: (busy: boolean) => void;
  /** For whoever's WeChat knows no telephone number yet: another code would lead them back here. */
  readonly onSms: () => void;
}

const texts: Partial<Record<WechatQrView['status'], string>> = {
  loading: '正在生成小程序码…',
  success: '正在登录…',
  phone_required: '这个微信还没有绑定手机号',
};

export default function WechatLogin({ onLogin, onBusy, onSms }: WechatLoginProps) {
  const translate = useTranslate();
  const [view, setView] = useState<WechatQrView>({ status: 'loading', message: '' });
  const [login] = useState(() =>
    createWechatQrLogin({
      start: signInApi.wechatQrStart,
      poll: signInApi.wechatQrPoll,
      onView: setView,
      async onLogin(answer, signal) {
        onBusy(true);
        try {
          await onLogin(answer, signal);
        } finally {
          if (!signal.aborted) onBusy(false);
        }
      },
    }),
  );
  useEffect(() => {
    void login.refresh();
    return login.stop;
  }, [login]);
  const { status, message, qr } = view;

  return (
    <section className="wechat-login" aria-label={translate('Telvaro小程序扫码登录')}>
      {qr && (status === 'waiting' || status === 'scanned') ? (
        <ScanCode qr={qr} />
      ) : (
        <p className="wechat-login-placeholder">{translate(texts[status] ?? '请刷新小程序码')}</p>
      )}
      <p role={status === 'error' || status === 'denied' ? 'alert' : 'status'}>
        {translate(message || '打开Telvaro小程序，在手机上确认登录。')}
      </p>
      {status === 'phone_required' && (
        <CommandButton look="is-primary" text="用短信验证码登录" track="features/auth/WechatLogin.onSms" onPress={onSms} />
      )}
      <CommandButton
        text="刷新小程序码"
        disabled={status === 'loading' || status === 'success'}
        track="features/auth/WechatLogin.button"
        onPress={login.refresh}
      />
    </section>
  );
}

function ScanCode({ qr: { qrImage, authUrl, verificationCode } }: { readonly qr: WechatQrTicket }) {
  const translate = useTranslate();
  const name = translate('Telvaro小程序登录码，请用微信扫一扫');
  return (
    <div className="tv-qr">
      {qrImage ? (
        <img src={qrImage} width={240} height={240} alt={name} />
      ) : (
        <QRCodeSVG value={authUrl} size={240} marginSize={2} title={name} />
      )}
      {verificationCode && (
        <>
          <strong>{translate('确认码：') + verificationCode}</strong>
          <small>{translate('请核对小程序中的数字一致后再确认。')}</small>
        </>
      )}
    </div>
  );
}
