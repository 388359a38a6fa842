import { userApi } from '#web/shared/account/userApi.ts';
import { pickText } from '#web/shared/api/answerReaders.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { moneyText, textOr } from '#web/shared/format/text.ts';
import { type TextKey, useKeyedText } from '#web/shared/i18n/keyedText.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { type AccountReaders, readAccountStanding } from './accountStanding.ts';
import { PracticeRecords } from './PracticeRecords.tsx';
import type { Reputation } from './practiceRecords.ts';
import './PracticeOverview.css';

interface Wallet {
  readonly availableBalance: number | undefined;
  readonly frozenBalance: number | undefined;
  readonly totalIncome: number | undefined;
  readonly totalExpense: number | undefined;
  readonly pendingWithdraw: number | undefined;
}

/** What the user's finished work says of them, and how their account stands. */
export function PracticeOverview(readers: AccountReaders<Wallet>) {
  const text = useKeyedText();
  const { data: profile, loading, error, reload } = useLatestRead(userApi.getProfile, [], { fallback: '个人资料读取失败' });
  return (
    <div className="tv-stack">
      <PageSubject eyebrow={text('me.eyebrow')} title="实践履历与账户概览" text="查看协作记录、评分与实践证明。" />
      <Notice tone="error" text={error}>
        <RefreshButton isReading={loading} track="pages/MePage.load" onPress={reload} />
      </Notice>
      {loading && <LoadingSkeleton variant="detail" />}
      {profile && <AccountStanding userId={pickText(profile, 'userId')} {...readers} />}
    </div>
  );
}

function AccountStanding({ userId, ...readers }: AccountReaders<Wallet> & { readonly userId: string }) {
  const text = useKeyedText();
  const { data } = useLatestRead((signal) => readAccountStanding(userId, readers, signal), [userId], { fallback: '' });
  const { wallet } = data ?? {};
  const money = (amount: number | undefined) => moneyText(amount, '—');
  const fact = (key: TextKey, value: unknown) => ({ label: text(key), value: textOr(value, '—') });
  return (
    <>
      <StandingFigures
        isRead={data !== undefined}
        reputation={data?.reputation}
        balance={money(wallet?.availableBalance)}
        frozen={money(wallet?.frozenBalance)}
      />
      <div className="tv-columns">
        <PracticeRecords />
        <aside className="tv-panels tv-side">
          <section className="tv-panel">
            <header className="tv-panel-head">
              <h2>{text('me.summary.title')}</h2>
              <p>{text('me.summary.desc')}</p>
            </header>
            <Facts
              look="is-rows"
              items={[
                fact('me.summary.income', money(wallet?.totalIncome)),
                fact('me.summary.expense', money(wallet?.totalExpense)),
                fact('me.summary.pendingWithdraw', money(wallet?.pendingWithdraw)),
                fact('me.summary.favorites', data?.favorites),
                fact('me.summary.appointments', data?.appointments),
                fact('me.summary.unread', data?.unread),
              ]}
            />
          </section>
        </aside>
      </div>
      <p className="tv-hint practice-note">{withCode(text('me.note'))}</p>
    </>
  );
}

/** What stands between backquotes is an address of the service. */
const withCode = (note: string) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: the parts never change their places
  note.split('`').map((part, place) => (place % 2 === 0 ? part : <code key={place}>{part}</code>));

interface StandingFiguresProps {
  /** Until then nothing is said of what is missing. */
  readonly isRead: boolean;
  readonly reputation: Reputation | undefined;
  readonly balance: string;
  readonly frozen: string;
}

function StandingFigures({ isRead, reputation, balance, frozen }: StandingFiguresProps) {
  const text = useKeyedText();
  const counts =
    reputation &&
    [
      [text('me.metric.score'), reputation.score],
      [text('me.metric.violation'), reputation.violations],
      [text('me.metric.termination'), reputation.terminations],
      [text('me.metric.disputeLost'), reputation.lostDisputes],
    ].map((pair) => pair.join(' '));
  const figures = [
    {
      label: text('me.metric.level'),
      value: reputation?.levelName || '—',
      notes: [reputation?.nextLevel || text('me.metric.level.hint'), counts?.join(' · ')],
    },
    {
      label: text('me.metric.rating'),
      value: reputation?.rating ?? '—',
      notes: [reputation?.hasDeliveries ? `${text('me.metric.onTime')} · ${reputation.onTimeRate}` : text('me.metric.rating.empty')],
    },
    {
      label: text('me.metric.orders'),
      value: reputation?.orders ?? '—',
      notes: [
        reputation?.hasDeliveries
          ? `${text('me.practice.firstPass')} ${reputation.firstPassRate}`
          : reputation?.noDeliveries || text('me.metric.orders.empty'),
      ],
    },
    { label: text('me.metric.balance'), value: balance, notes: [`${text('me.metric.frozen')} ${frozen}`] },
  ];
  return (
    <div className="tv-panels">
      <dl className="tv-panel tv-figures">
        {figures.map(({ label, value, notes }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
            {notes.filter(Boolean).map((note) => (
              <dd key={note}>{isRead ? note : '\u00A0'}</dd>
            ))}
          </div>
        ))}
      </dl>
    </div>
  );
}
