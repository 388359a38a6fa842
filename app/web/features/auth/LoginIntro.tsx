import { ListChecks, ShieldCheck } from 'lucide-react';
import { assetUrl } from '#web/shared/appearance/assetUrl.ts';

/** The half of the sign-in page that never changes. The build also draws it, so that it stands there before the script has come. */
export function LoginIntro({ translate }: { readonly translate: (text: string) => string }) {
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
