import { QRCodeSVG } from 'qrcode.react';
import { type ReactNode, useEffect, useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './PayCode.css';

interface PayCodeProps {
  /** Empty while it is on its way. */
  readonly code: string;
  readonly children: ReactNode;
}

/** The code that WeChat scans, with what is to be said of it. */
export function PayCode({ code, children }: PayCodeProps) {
  const translate = useTranslate();
  const picture = useRef<SVGSVGElement>(null);
  // A low window may show only half of the code, which cannot be scanned.
  useEffect(() => {
    if (code) picture.current?.scrollIntoView({ block: 'nearest' });
  }, [code]);
  return (
    <div className="tv-qr">
      {code ? (
        <QRCodeSVG ref={picture} value={code} size={240} marginSize={2} role="img" aria-label={translate('微信支付二维码')} />
      ) : (
        <span className="pay-code-wait">
          <span className="tv-spinner" aria-hidden />
        </span>
      )}
      {children}
    </div>
  );
}
