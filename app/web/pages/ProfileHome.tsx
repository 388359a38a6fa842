import { useSearchParams } from 'react-router';
import { AgencySharingPrompt } from '#web/features/agency/sharing/AgencySharingPrompt.tsx';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { type AccountOverview, readAccountOverview, sampleAccount } from '#web/features/profile/home/accountOverview.ts';
import { ProfileHeader } from '#web/features/profile/home/ProfileHeader.tsx';
import { EntryPanel, MoreLink, PracticePanel, ThemePanel } from '#web/features/profile/home/ProfilePanels.tsx';
import { profileMenuEntries } from '#web/features/profile/home/profileMenuEntries.ts';
import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import type { Appearance } from '#web/shared/appearance/appearance.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';

export default function ProfileHome({ appearance }: { readonly appearance: Appearance }) {
  const translate = useTranslate();
  const { status, profile, logout } = useAuth();
  const [query] = useSearchParams();
  const isSample = query.get('ui-preview') === '1';
  const { data, refresh } = useLatestRead<AccountOverview | undefined>(
    async (signal, known) => (isSample ? undefined : readAccountOverview(signal, known)),
    [isSample],
    { fallback: '', keepOld: true },
  );
  // Others accept work and pay for it while somebody looks at their figures.
  useAutoRefresh(refresh, () => !isSample, toldByNotices);
  // What could not be read is left out, and fails nothing.
  useOnceOnline(data?.isPartial === true, refresh);
  const userId = status === 'authenticated' ? pickText(recordOrEmpty(profile), 'userId', 'id') : '';
  const overview = isSample ? sampleAccount.overview : data;
  return (
    <div className="tv-stack">
      {userId && !isSample && <AgencySharingPrompt key={userId} userId={userId} />}
      <ProfileHeader
        status={isSample ? 'sample' : status}
        profile={isSample ? sampleAccount.profile : profile}
        logout={logout}
        overview={overview}
      />
      <div className="tv-columns">
        <div className="tv-panels">
          <EntryPanel title="接单与履约" text="管理任务、能力与协作安排" entries={profileMenuEntries.work} />
          <EntryPanel
            title="个人服务"
            text="常用工具与个人服务入口"
            aside={<MoreLink text="钱包" to="/profile/wallet" />}
            entries={profileMenuEntries.services}
          />
          <PracticePanel overview={overview} />
        </div>
        <aside className="tv-panels tv-side" aria-label={translate('账户与偏好')}>
          <EntryPanel title="账户与安全" text="身份认证、隐私与数据管理" entries={profileMenuEntries.security} />
          <ThemePanel appearance={appearance} />
        </aside>
      </div>
    </div>
  );
}
