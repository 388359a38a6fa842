import { Check } from 'lucide-react';
import { useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { IdentityForm, nothingTyped } from '#web/features/profile/identity/IdentityForm.tsx';
import { IdentityStatusNotice } from '#web/features/profile/identity/IdentityStatusNotice.tsx';
import { safeIdentityReturn } from '#web/features/profile/identity/identityReturn.ts';
import { useIdentityVerification } from '#web/features/profile/identity/useIdentityVerification.ts';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { returnPointOf } from '#web/shared/navigation/returnPoint.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProfileSubpage } from './ProfileSubpage.tsx';

export default function IdentityVerifyPage() {
  const translate = useTranslate();
  const { key: visit } = useLocation();
  const userId = useCurrentUserId();
  return (
    <ProfileSubpage text="核验姓名和证件信息，认证结果用于需要实名的操作。">
      {userId ? <IdentityVerification key={visit} /> : <Notice tone="info" text={translate('请登录后查看实名认证。')} />}
    </ProfileSubpage>
  );
}

function IdentityVerification() {
  const translate = useTranslate();
  const { status, busy, error, notice, read, verify } = useIdentityVerification();
  // Kept here, as the form goes while the status is read again.
  const [typed, setTyped] = useState(nothingTyped);
  const content = useRef<HTMLDivElement>(null);

  /** What the user has pressed may be gone afterwards: then the focus goes on to the next step. */
  const goOnAfter = async (operation: Promise<void>) => {
    await operation;
    const next = content.current?.querySelector<HTMLElement>('.is-primary:enabled');
    focusWhenIdle(next ?? content.current?.querySelector<HTMLElement>(':is(input, button):enabled'));
  };
  const refreshButton = (track: string, look = '') => (
    <button
      className={`tv-button ${look}`}
      type="button"
      disabled={busy !== ''}
      data-track={`pages/IdentityVerifyPage.${track}`}
      onClick={() => goOnAfter(read())}
    >
      {translate('刷新状态')}
    </button>
  );

  return (
    <div ref={content} className="tv-stack">
      {busy === 'read' && <LoadingSkeleton variant="detail" count={2} text="正在读取实名状态…" />}
      <Notice tone="error" text={translate(error)}>
        <CommandButton
          look="is-small"
          text="重新读取"
          disabled={busy !== ''}
          track="pages/IdentityVerifyPage.button"
          onPress={() => goOnAfter(read())}
        />
      </Notice>
      {notice && (
        <p className="tv-hint" role="status">
          {translate(notice)}
        </p>
      )}
      {status && (
        <IdentityStatusNotice status={status}>
          {status.identityStatus === 'pending' && refreshButton('button.2', 'is-small')}
          {status.verified && (
            <div className="tv-buttons">
              {refreshButton('button.3', 'is-small')}
              <ReturnButton />
            </div>
          )}
        </IdentityStatusNotice>
      )}
      {status && !status.verified && status.identityStatus !== 'pending' && (
        <>
          {!status.providerConfigured && <Notice tone="info" text={translate('实名认证通道暂未开放，请稍后刷新状态再试。')} />}
          <div className="tv-columns">
            <IdentityForm
              typed={typed}
              isVerifying={busy === 'verify'}
              isClosed={!status.providerConfigured}
              onType={setTyped}
              onSubmit={(claim) => {
                void goOnAfter(verify(claim));
                setTyped(nothingTyped);
              }}
            >
              {refreshButton('button.5')}
            </IdentityForm>
            <UseOfInformation />
          </div>
        </>
      )}
    </div>
  );
}

/** Leads back to what the user was doing when they were asked to verify. */
function ReturnButton() {
  const navigate = useNavigate();
  const { identityReturnTo } = recordOrEmpty(useLocation().state);
  const goBack = () => {
    const address = safeIdentityReturn(identityReturnTo);
    navigate(address, { replace: true, state: returnPointOf(address.replace(/[?#].*/s, '')) });
  };
  return <CommandButton look="is-small is-primary" text="返回继续操作" track="pages/IdentityVerifyPage.navigate" onPress={goBack} />;
}

const promises = [
  '姓名和身份证号仅用于本次身份一致性核验，平台不保存身份证号原文。',
  '同一身份证可用于多个账号，每个账号均需独立核验。',
  '本页不在浏览器中保存姓名或证件信息；每次提交后会清空输入。',
];

function UseOfInformation() {
  const translate = useTranslate();
  return (
    <aside className="tv-panels">
      <Panel title="信息如何使用">
        <ul className="tv-ticks">
          {promises.map((promise) => (
            <li key={promise}>
              <Check className="tv-icon is-small" aria-hidden />
              {translate(promise)}
            </li>
          ))}
        </ul>
      </Panel>
    </aside>
  );
}
