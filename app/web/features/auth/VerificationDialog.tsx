import 'altcha/external';
import 'altcha/altcha.css';
import 'altcha/i18n/zh-cn';
import type {} from 'altcha/types/react';
import DeriveKeyWorker from 'altcha/workers/pbkdf2?worker';
import DigestWorker from 'altcha/workers/sha?worker';
import { ShieldCheck, X } from 'lucide-react';
import { useId, useLayoutEffect, useRef } from 'react';
import { createRoot } from 'react-dom/client';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import './VerificationDialog.css';

const timeLimitMs = 120_000;
const longestTicket = 4096;

for (const digest of ['SHA-256', 'SHA-384', 'SHA-512']) {
  $altcha.algorithms.set(`PBKDF2/${digest}`, () => new DeriveKeyWorker());
  $altcha.algorithms.set(digest, () => new DigestWorker());
}
$altcha.defaults.set({ language: 'zh-cn', workers: 2, hideLogo: true, hideFooter: true, humanInteractionSignature: false });

/** Shows the challenge in a dialog of its own and gives the ticket for the solved one. */
export async function solveInDialog(challenge: unknown, signal?: AbortSignal): Promise<string> {
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  const ended = new AbortController();
  try {
    return await new Promise<string>((resolve, reject) => {
      const fail = (text: string) => reject(new Error(text));
      const cancel = () => fail('已取消人机验证');
      const cancelWhenHidden = () => document.visibilityState === 'hidden' && cancel();
      signal?.addEventListener('abort', cancel, { signal: ended.signal });
      window.addEventListener('pagehide', cancel, { signal: ended.signal });
      document.addEventListener('visibilitychange', cancelWhenHidden, { signal: ended.signal });
      const timer = setTimeout(fail, timeLimitMs, '人机验证已超时，请重新验证');
      ended.signal.addEventListener('abort', () => clearTimeout(timer));

      const onSolved = (ticket: unknown) => (isTicket(ticket) ? resolve(ticket) : fail('人机验证凭证无效，请重试'));
      const onFailed = () => fail('人机验证失败，请重试');
      root.render(<VerificationDialog challenge={challenge} onSolved={onSolved} onFailed={onFailed} onCancel={cancel} />);
    });
  } finally {
    ended.abort();
    root.unmount();
    place.remove();
  }
}

const isTicket = (ticket: unknown): ticket is string =>
  typeof ticket === 'string' && ticket !== '' && ticket.length <= longestTicket && ticket === ticket.trim();

interface VerificationDialogProps {
  readonly challenge: unknown;
  readonly onSolved: (ticket: unknown) => void;
  readonly onFailed: () => void;
  readonly onCancel: () => void;
}

function VerificationDialog({ challenge, onSolved, onFailed, onCancel }: VerificationDialogProps) {
  const translate = useTranslate();
  const hintId = useId();
  return (
    <ModalDialog open className="tv-captcha-dialog" label={translate('登录安全验证')} describedBy={hintId} onCancel={onCancel}>
      <header className="tv-dialog-head">
        <h2>
          <ShieldCheck className="tv-icon" aria-hidden />
          {translate('登录安全验证')}
        </h2>
        <p id={hintId}>{translate('验证通过后自动继续。')}</p>
        <button
          className="tv-button is-quiet is-icon"
          type="button"
          aria-label={translate('取消')}
          title={translate('取消验证')}
          data-track="features/auth/VerificationDialog.onCancel"
          onClick={onCancel}
        >
          <X className="tv-icon" aria-hidden />
        </button>
      </header>
      <Widget challenge={challenge} onSolved={onSolved} onFailed={onFailed} />
    </ModalDialog>
  );
}

function Widget({ challenge, onSolved, onFailed }: Omit<VerificationDialogProps, 'onCancel'>) {
  const widget = useRef<HTMLElementTagNameMap['altcha-widget']>(null);
  useLayoutEffect(() => {
    const element = widget.current;
    const gone = new AbortController();
    const hear = (event: string, listener: (detail: Row) => void) =>
      element?.addEventListener(event, (heard) => listener((heard as CustomEvent).detail), { signal: gone.signal });

    hear('load', () => element?.querySelector<HTMLElement>('input[type="checkbox"]')?.focus());
    hear('verified', ({ payload }) => onSolved(payload));
    hear('statechange', ({ state }) => state === 'error' && onFailed());
    return () => {
      gone.abort();
      // Its workers would go on without it. It has its methods only once it has loaded.
      element?.reset?.();
    };
  }, [onSolved, onFailed]);
  return <altcha-widget ref={widget} className="tv-dialog-body" challenge={JSON.stringify(challenge)} />;
}
