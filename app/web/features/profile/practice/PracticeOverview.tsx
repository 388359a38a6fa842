/*
 * Shows the account overview in two stages. `PracticeOverview` reads the profile first, because
 * the user id in it is needed to read the reputation; only then is `AccountStanding` mounted,
 * which reads the remaining figures and places them around the practice records. `StandingFigures`
 * lays out the four main figures and tells "not read yet" apart from "read, but missing". The
 * wallet and the appointments come in through reader functions handed down as props.
 */
import { userApi } from '#web/shared/account/userApi.ts';
import { pickText } from '#web/shared/api/answerReaders.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { moneyText, textOr } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Disclosure } from '#web/shared/ui/Disclosure.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Figures } from '#web/shared/ui/Figures.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { type AccountReaders, readAccountStanding } from './accountStanding.ts';
import { PracticeRecords } from './PracticeRecords.tsx';
import type { Reputation } from './practiceRecords.ts';

/** What the user's finished work says of them, and how their account stands. */
export function PracticeOverview(readers: AccountReaders) {
  // Without a profile nothing below is mounted, so a failure here leaves just the heading and the
  // notice with its button for reading again.
  const { data: profile, isReading, error, refresh } = useLatestRead(userApi.getProfile, [], { fallback: '个人资料读取失败' });
  return (
    <div className="tv-stack">
      <PageSubject eyebrow="账户概览" text="查看协作记录、评分与实践证明。" />
      <Notice tone="error" text={error}>
        <RefreshButton isReading={isReading} track="pages/MePage.load" onPress={refresh} />
      </Notice>
      {isReading && <LoadingSkeleton variant="detail" />}
      {profile && <AccountStanding userId={pickText(profile, 'userId')} {...readers} />}
    </div>
  );
}

/**
 * `userId` is taken out of the props, so that what remains is exactly the set of readers
 * `readAccountStanding` expects. It may be empty, and then the reputation is not asked for.
 */
function AccountStanding({ userId, ...readers }: AccountReaders & { readonly userId: string }) {
  const translate = useTranslate();
  // Read again when `userId` changes. No error is taken from the hook: a single figure whose
  // promise rejects arrives as undefined inside `data` and is shown as "—". The unread count is
  // the exception and arrives as 0.
  const { data } = useLatestRead((signal) => readAccountStanding(userId, readers, signal), [userId], { fallback: '' });
  // The empty object stands in until the first answer; after it, `wallet` can still be undefined
  // if that one read failed.
  const { wallet } = data ?? {};
  const money = (amount: number | undefined) => moneyText(amount, '—');
  const fact = (label: string, value: unknown) => ({ label, value: textOr(value, '—') });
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
          <Panel title="账户概览" text="与钱包、能力卡市场、任务市场同源，仅做汇总展示。">
            <Facts
              look="is-rows"
              items={[
                fact('累计收入', money(wallet?.totalIncome)),
                fact('累计支出', money(wallet?.totalExpense)),
                fact('提现在途', money(wallet?.pendingWithdraw)),
                fact('收藏的能力卡', data?.favorites),
                fact('我发起的预约', data?.appointments),
                fact('未读通知', data?.unread),
              ]}
            />
          </Panel>
        </aside>
      </div>
      <Disclosure title="凭证信息">
        <p className="tv-hint">
          {withCode(
            translate(
              '资料来自 `/app-api/vizid/app/user/profile`，信誉来自 `/app-api/vizid/app/reputation/{userId}`，履历来自 `/app-api/vizid/app/user/practice-record/page`。',
            ),
          )}
        </p>
      </Disclosure>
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
  /**
   * Undefined before the read, after a failed read, and when there was no user id to read it for.
   */
  readonly reputation: Reputation | undefined;
  /**
   * Already worded by the parent, so a missing balance comes in as "—" and not as undefined.
   */
  readonly balance: string;
  readonly frozen: string;
}

function StandingFigures({ isRead, reputation, balance, frozen }: StandingFiguresProps) {
  const translate = useTranslate();
  // Without a reputation the list is empty, joins to an empty text and is filtered out below, so
  // the first figure then has a single note.
  const counts = reputation
    ? [
        `${translate('信誉分')} ${reputation.score}`,
        `${translate('违约')} ${reputation.violations}`,
        `${translate('主动终止')} ${reputation.terminations}`,
        `${translate('败诉')} ${reputation.lostDisputes}`,
      ]
    : [];
  // `||` also replaces an empty level name, while `??` on the rating and the orders replaces only
  // a missing value. The on-time and first-pass rates are shown only when `hasDeliveries` is true;
  // otherwise a text says that there is nothing to rate yet.
  const figures = [
    {
      label: '信誉等级',
      value: reputation?.levelName || '—',
      notes: [reputation?.nextLevel || translate('按完成单量与评分自动评定'), counts.join(' · ')].filter(Boolean),
    },
    {
      label: '平台评分',
      value: reputation?.rating ?? '—',
      notes: [reputation?.hasDeliveries ? `${translate('准时率')} · ${reputation.onTimeRate}` : translate('暂无评分记录')],
    },
    {
      label: '完成单量',
      value: reputation?.orders ?? '—',
      notes: [
        reputation?.hasDeliveries
          ? `${translate('一次通过率')} ${reputation.firstPassRate}`
          : reputation?.noDeliveries || translate('完成首单后展示交付指标'),
      ],
    },
    { label: '可用余额', value: balance, notes: [`${translate('冻结')} ${frozen}`] },
  ];
  // Until the read is done, every figure has one no-break space as its note. Texts such as
  // "暂无评分记录" would otherwise claim something about a reputation that has not arrived, and an
  // ordinary space would collapse and leave the note line empty.
  return (
    <div className="tv-panels">
      <Figures look="tv-panel" items={isRead ? figures : figures.map((figure) => ({ ...figure, notes: ['\u00A0'] }))} />
    </div>
  );
}
