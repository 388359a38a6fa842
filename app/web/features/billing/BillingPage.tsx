import { Coins } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Link, useLocation, useSearchParams } from 'react-router';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { keepInView } from '#web/shared/ui/CatalogTabs.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { OpenCommandNotice } from '#web/shared/ui/commandNotices.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { BillingConfirmation } from './BillingConfirmation.tsx';
import { titleOf } from './billingCommands.ts';
import { type BillingController, type BillingState, billingControllerOf } from './billingController.ts';
import { billingLabel } from './billingLabels.ts';
import { type BillingViewProps, code, isLocked, isToldBeside } from './billingParts.tsx';
import type { BillingJob } from './billingRecords.ts';
import { type BillingView, billingViewOf, billingViews } from './billingViews.ts';
import { JobsView } from './jobs/JobsView.tsx';
import { OrdersView } from './orders/OrdersView.tsx';
import { CardsView } from './overview/CardsView.tsx';
import { OverviewView } from './overview/OverviewView.tsx';
import { PlansView } from './overview/PlansView.tsx';
import { TeamView } from './team/TeamView.tsx';
import { useFocusBack } from './useFocusBack.ts';

const views = {
  overview: OverviewView,
  plans: PlansView,
  jobs: JobsView,
  cards: CardsView,
  orders: OrdersView,
  team: TeamView,
} satisfies Record<BillingView, unknown>;

/** Who has come to which place in the window's history. Its address may name an account that the next user does not know. */
const readers = new Map<string, string | null>();

/** Plans, points and AI jobs of the accounts that the user may spend from. */
export default function BillingPage() {
  const userId = useCurrentUserId();
  const [query, setQuery] = useSearchParams();
  const showAccount = (accountId: string) =>
    setQuery(
      (asked) => {
        asked.delete('accountId');
        if (accountId) asked.set('accountId', accountId);
        return asked;
      },
      { replace: !accountId },
    );
  const { key } = useLocation();
  if (!readers.has(key)) readers.set(key, userId);
  const isOwn = readers.get(key) === userId;
  const leaveAddress = useEffectEvent(() => showAccount(''));
  useEffect(() => {
    if (!isOwn) leaveAddress();
  }, [isOwn]);
  return <BillingCentre key={userId} accountId={(isOwn && query.get('accountId')) || ''} showAccount={showAccount} />;
}

interface BillingCentreProps {
  /** Empty for the one that the service picks. */
  readonly accountId: string;
  readonly showAccount: (accountId: string) => void;
}

function BillingCentre({ accountId, showAccount }: BillingCentreProps) {
  const [query, setQuery] = useSearchParams();
  const view = billingViewOf(query.get('view'));
  const [controller] = useState(() => billingControllerOf());
  const state = useController(controller);
  const { data, isReading, readError } = state;

  const leaveAccount = useEffectEvent(() => showAccount(''));
  useEffect(() => {
    controller.open(accountId, () => leaveAccount());
    return controller.stop;
  }, [controller, accountId]);
  // What is told after the page was left is news when its user comes back.
  useEffect(() => controller.clearMessages, [controller]);
  useJobTimer(controller, state);
  useOnceOnline(readError !== '', controller.refresh);
  // What was paid for may arrive late.
  useAutoRefresh(controller.lookUnasked, () => state.held !== undefined && !state.busy, toldByNotices);
  useFocusBack(state.preview !== undefined);

  const addressOf = (next: BillingView) => {
    const changed = new URLSearchParams(query);
    changed.set('view', next);
    return changed;
  };
  const showView = (next: BillingView) => {
    controller.clearMessages();
    setQuery(addressOf(next));
  };
  const View = views[view];

  return (
    <section className="tv-stack" aria-label="套餐积分与结算中心" data-view={view}>
      <div className="tv-pagehead">
        <BillingTabs view={view} addressOf={addressOf} onLeave={controller.clearMessages} />
      </div>
      <BillingHead controller={controller} state={state} showAccount={showAccount} />
      <SaleNotices {...state} />
      <Messages controller={controller} state={state} />
      {data && (
        <>
          <View controller={controller} state={state} data={data} showView={showView} showAccount={showAccount} />
          <p className="tv-hint">
            FDE人工服务按独立订单验收结算，套餐7天使用窗口与FDE验收后7天收益释放分别计算。
            <Link to="/cloud-fde?view=earnings" data-track={`${code}.Link.3`}>
              查看FDE收益与退款
            </Link>
          </p>
          <BillingConfirmation controller={controller} state={state} data={data} />
        </>
      )}
      {!data && isReading && <LoadingSkeleton variant="detail" text="正在读取真实套餐与资金记录…" />}
      {!data && !isReading && (
        <div className="tv-empty">
          <Coins className="tv-icon" aria-hidden />
          <p>暂时无法读取计费账户，请重新读取。</p>
        </div>
      )}
    </section>
  );
}

interface BillingTabsProps {
  readonly view: BillingView;
  readonly addressOf: (view: BillingView) => URLSearchParams;
  readonly onLeave: () => void;
}

function BillingTabs({ view, addressOf, onLeave }: BillingTabsProps) {
  return (
    <nav className="tv-tabs" aria-label="套餐积分导航">
      {Object.entries(billingViews).map(([key, label]) => (
        <Link
          key={key}
          ref={key === view ? keepInView : undefined}
          to={{ search: String(addressOf(key as BillingView)) }}
          aria-current={key === view ? 'page' : undefined}
          data-track={`${code}.changeView.2`}
          onClick={onLeave}
        >
          {label}
        </Link>
      ))}
    </nav>
  );
}

/** What the page is for, whose account it shows, and the way to read it again. */
function BillingHead({ controller, state, showAccount }: Pick<BillingViewProps, 'controller' | 'state' | 'showAccount'>) {
  const { data, busy, isReading } = state;
  return (
    <PageSubject text="套餐使用量、购买积分和服务收益分别记录，每次消费都有依据。">
      <label>
        <span className="tv-hidden-text">消费账户</span>
        <select
          className="tv-select tv-input"
          disabled={busy || !data}
          value={data?.home.selectedAccount.id ?? ''}
          data-track={`${code}.select`}
          onChange={({ target }) => {
            controller.clearMessages();
            showAccount(target.value);
          }}
        >
          {!data && <option value="">消费账户</option>}
          {data?.home.accounts.map(({ id, name, type, role }) => (
            <option key={id} value={id}>
              {[name, billingLabel(type), billingLabel(role)].join(' · ')}
            </option>
          ))}
        </select>
      </label>
      <RefreshButton isReading={isReading} track={`${code}.load`} onPress={() => readAgain(controller)} />
    </PageSubject>
  );
}

function readAgain(controller: BillingController) {
  controller.clearMessages();
  return controller.refresh();
}

function SaleNotices({ data }: BillingState) {
  if (!data) return null;
  const { home, catalog } = data;
  return (
    <>
      {catalog.isClosed && (
        <Notice tone="warning" text="套餐计费暂未开放，暂不能购买套餐、充值、使用重置卡或发起AI任务；已有订单仍可查询和申请退款。" />
      )}
      {catalog.enabled && home.supply.isStopped && (
        <Notice tone="warning" text="AI服务当前不可用，暂停售卖套餐、充值与重置卡，暂停用卡和发起AI任务；已有订单仍可查询和申请退款。" />
      )}
      {home.testMode && (
        <Notice tone="info" text="本地隔离测试：资金为合成钱包，当前AI计量供给为合成协议测试，不是真实模型生成或生产收付款。" />
      )}
    </>
  );
}

/** What became of the last command and of the last reading. While a confirmation is open, it says what concerns it. */
function Messages({ controller, state }: Pick<BillingViewProps, 'controller' | 'state'>) {
  const { readError, preview, held, busy, isReading } = state;
  const { error, notice } = isToldBeside(state) ? { error: '', notice: '' } : state;
  const open = preview ? undefined : held;
  const faults = [...new Set([preview || open ? '' : error, readError])].filter(Boolean);
  const place = useRef<HTMLDivElement>(null);
  // The button that was pressed may stand far below.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new text is to be seen
  useEffect(() => void place.current?.scrollIntoView({ block: 'nearest' }), [error, notice]);
  if (faults.length === 0 && !notice && !open) return null;
  return (
    <div ref={place} className="tv-stack">
      {faults.map((text, place) => (
        <Notice key={text} tone="error" text={text}>
          {place === 0 && (
            <CommandButton
              look="is-small"
              text="重新读取"
              disabled={busy || isReading}
              track={`${code}.load.2`}
              onPress={() => readAgain(controller)}
            />
          )}
        </Notice>
      ))}
      {open && (
        <OpenCommandNotice
          label={`「${titleOf(open)}」的结果未确认`}
          error={error}
          copy="再次提交会沿用原请求，不会重复执行。放弃前会再核对一次记录。"
          busy={busy}
          actions={[
            { label: '核对结果', track: `${code}.check`, act: controller.check },
            { label: '再次提交', track: `${code}.resume`, act: controller.resume },
            { label: '放弃这次请求', track: `${code}.discard`, act: () => controller.discard(open) },
          ]}
        />
      )}
      <Notice tone="success" text={notice} />
    </div>
  );
}

const activeStates = ['queued', 'running', 'reserved', 'cancel_requested'];
const isActive = ({ status }: BillingJob) => activeStates.includes(status);

/** While a job is at work, its page follows it, each time so long after the last good reading. */
function useJobTimer(controller: BillingController, { data }: BillingState) {
  useEffect(() => {
    if (!data?.home.jobs.some(isActive)) return;
    return pollWhileVisible({ everyMs: 8_000, tick: controller.refresh, mayRun: () => !isLocked(controller.getState()) });
  }, [controller, data]);
}
