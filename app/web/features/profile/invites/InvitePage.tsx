/*
 * Shows the user's invite code, the totals and the friends who used the code, all from a single
 * read of `readInviteStats`. `InvitePage` owns that read and hands its result down; `CodePanel`
 * adds only the outcome of the last copy, and `FriendRows` keeps no state. The texts and amounts
 * arrive already formatted, with "—" for what is not known, so the page chooses between loading,
 * empty and filled views and does no arithmetic.
 */
import { Gift } from 'lucide-react';
import { useState } from 'react';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { copyText } from '#web/shared/ui/copyText.ts';
import { Figures } from '#web/shared/ui/Figures.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { type InviteStats, readInviteStats } from './inviteStats.ts';
import './invites.css';

const track = 'pages/InvitePage';

/** The user's own invite code, and what became of those who came with it. */
export default function InvitePage() {
  const translate = useTranslate();
  const { data, isReading, error, refresh } = useLatestRead(readInviteStats, [], { fallback: '邀请信息读取失败', keepOld: true });
  // The predicate is true only while no read is under way, so an automatic refresh need not
  // overlap one that the user has started.
  useAutoRefresh(refresh, () => !isReading, toldByNotices);
  // The views depend on `data` first and on `isReading` second: the skeleton needs both no data
  // and a running read, so data that is kept during a refresh stays on the page. The empty text
  // needs a list that was read and has no entries; after a failed first read neither it nor the
  // rows appear, only the error notice.
  return (
    <div className="tv-stack">
      <PageSubject
        eyebrow="邀请"
        text={`好友注册 7 天内填写你的邀请码，并完成第一个任务验收后，你获得 ${data?.reward ?? '—'} 奖励。 如果那个任务的托管资金发生过退款，这笔奖励不发放。`}
      >
        <RefreshButton isReading={isReading} track={`${track}.load`} onPress={refresh} />
      </PageSubject>
      <Notice tone="error" text={translate(error)} />
      <div className="tv-panels">
        <CodePanel stats={data} loading={isReading} />
        <Panel
          title="邀请记录"
          text={data && (data.boundCode ? `你自己是通过邀请码 ${data.boundCode} 加入的。` : '你没有绑定过别人的邀请码。')}
        >
          {!data && isReading && <LoadingSkeleton variant="rows" text="正在读取邀请记录" />}
          {data?.friends.length === 0 && (
            <div className="tv-empty">
              <Gift className="tv-icon" aria-hidden />
              <h3>{translate('还没有人通过你的邀请码注册')}</h3>
              <p>{translate('有人绑定后，这里会出现真实的邀请记录与奖励状态。')}</p>
            </div>
          )}
          {data && data.friends.length > 0 && <FriendRows friends={data.friends} />}
        </Panel>
      </div>
      <p className="tv-hint">{translate('邀请记录与奖励状态以平台最新记录为准。')}</p>
    </div>
  );
}

interface CodePanelProps {
  readonly stats: InviteStats | undefined;
  /**
   * Matters only while there is no code: it decides whether the figure says that reading goes on
   * or that the service returned none.
   */
  readonly loading: boolean;
}

function CodePanel({ stats, loading }: CodePanelProps) {
  const translate = useTranslate();
  // The code is kept together with the outcome, so the notice for a failed copy names the code
  // that was tried, even if a refresh has brought another since. Undefined means that nothing has
  // been copied yet, and no notice is shown.
  const [copied, setCopied] = useState<{ readonly code: string; readonly isCopied: boolean }>();
  // Empty both before the first read and when neither answer held a code. In both cases the copy
  // button is disabled.
  const code = stats?.code ?? '';
  const copy = async () => setCopied({ code, isCopied: await copyText(code) });
  const figures = [
    { label: '我的邀请码', value: code || translate(loading ? '读取中…' : '服务端未返回') },
    { label: '已邀请', value: stats?.count ?? '—' },
    { label: '累计奖励', value: stats?.earned ?? '—' },
  ];
  return (
    <section className="tv-panel">
      <Figures items={figures} />
      {copied && (
        <Notice
          tone={copied.isCopied ? 'success' : 'warning'}
          text={copied.isCopied ? translate('邀请码已复制') : `${translate('复制失败，请手动复制：')}${copied.code}`}
        />
      )}
      <div className="tv-buttons">
        <CommandButton look="is-primary" text="复制邀请码" disabled={!code} track={`${track}.copyCode`} onPress={copy} />
      </div>
      <p className="tv-hint">
        {translate(
          '好友在Telvaro注册页的「邀请码（选填）」里填写这个邀请码即可建立邀请关系；注册超过 7 天就不能再补填， 互相邀请也不会被接受。',
        )}
      </p>
    </section>
  );
}

/**
 * Time and note are joined only where they are not empty, so a friend without a note gets no
 * trailing separator. The `id` used as key may be the friend's place in the list, which `toFriend`
 * puts in where the service gave none.
 */
function FriendRows({ friends }: Pick<InviteStats, 'friends'>) {
  const translate = useTranslate();
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard.
    <section className="invite-list" aria-label={translate('邀请记录')} tabIndex={0}>
      <ul className="tv-rows">
        {friends.map(({ id, name, time, reward, status, note }) => (
          <li key={id} className="tv-row">
            <div className="tv-row-main">
              <strong>
                {name} <span className="tv-tag">{translate(status)}</span>
              </strong>
              <small>{[time, note].filter(Boolean).join(' · ')}</small>
            </div>
            <span className="tv-row-end tv-money">{reward}</span>
          </li>
        ))}
      </ul>
    </section>
  );
}
