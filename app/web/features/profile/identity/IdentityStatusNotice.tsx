/*
 * Shows the present identity status as a coloured notice with an icon, a hint and whatever buttons
 * the caller puts inside.
 */
import { ShieldAlert, ShieldCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { IdentityStatus } from './identityStatus.ts';

/**
 * Needs a look for each identityStatus, as the lookup below has no fallback: destructuring a
 * missing one would throw.
 */
const looks = {
  unverified: { tone: 'is-warning', hint: '请使用本人的真实信息完成核验。' },
  pending: { tone: 'is-info', hint: '认证结果尚未返回，请稍后刷新状态。' },
  verified: { tone: 'is-success', hint: '实名认证长期有效。' },
  rejected: { tone: 'is-error', hint: '上次核验未通过，请核对信息后重新提交。' },
} as const;

interface IdentityStatusNoticeProps {
  readonly status: IdentityStatus;
  /** Buttons. */
  readonly children?: ReactNode;
}

export function IdentityStatusNotice({ status: { identityStatus, statusText, verified }, children }: IdentityStatusNoticeProps) {
  const translate = useTranslate();
  const { tone, hint } = looks[identityStatus];
  // The icon follows the verified flag and the colour follows identityStatus, so the two agree
  // only as long as the status itself does.
  const Icon = verified ? ShieldCheck : ShieldAlert;
  return (
    <section className={`tv-notice ${tone}`} aria-label={translate('当前实名状态')}>
      <Icon className="tv-icon" aria-hidden />
      <div>
        <strong>{translate(statusText)}</strong>
        <p>{translate(hint)}</p>
      </div>
      {children}
    </section>
  );
}
