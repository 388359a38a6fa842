import { Smartphone, Wallet as WalletIcon } from 'lucide-react';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { StepList } from '#web/shared/ui/StepList.tsx';
import { StepPager } from '#web/shared/ui/StepPager.tsx';
import type { WalletWithdrawal } from './walletApi.ts';
import { rowsPerPage, type Wallet, type WalletController } from './walletController.ts';
import { canCancel, canSync, failureLineOf, standingOf, stepsOf, waitsForReceipt } from './withdrawalRules.ts';

interface WithdrawalPanelProps {
  readonly controller: WalletController;
  readonly wallet: Wallet;
  readonly isWaiting: boolean;
  readonly onApply: () => void;
}

const track = 'pages/WalletPage';

/** What was applied for, and how far each withdrawal is on its way to the user's WeChat. */
export function WithdrawalPanel({ controller, wallet, isWaiting, onApply }: WithdrawalPanelProps) {
  const { summary, withdrawals, pageNo } = wallet;
  const { minWithdrawAmount, withdrawReady, availableBalance = 0 } = summary;
  const smallest = minWithdrawAmount === undefined ? '' : `，单笔不低于 ${moneyText(minWithdrawAmount)}`;
  return (
    <Panel
      aria-label="提现申请"
      title="提现申请"
      text={`提现至微信零钱${smallest}；提现进度以最新记录为准。`}
      aside={
        <CommandButton
          look="is-primary"
          text="申请提现"
          disabled={isWaiting || !withdrawReady || availableBalance <= 0}
          track={`${track}.setSubmitError`}
          onPress={onApply}
        />
      }
    >
      {withdrawals.list.length === 0 ? (
        <div className="tv-empty">
          <WalletIcon className="tv-icon" aria-hidden />
          <h3>暂无提现申请</h3>
          <p>有可用余额后可在这里发起。</p>
        </div>
      ) : (
        <ul className="tv-rows">
          {withdrawals.list.map((row) => (
            <WithdrawalRow key={row.id} row={row} controller={controller} isWaiting={isWaiting} />
          ))}
        </ul>
      )}
      <StepPager
        track={`${track}.setWithdrawNo`}
        subject="提现"
        text={`提现第 ${pageNo.withdrawals} 页`}
        pageNo={pageNo.withdrawals}
        pageCount={Math.ceil(withdrawals.total / rowsPerPage)}
        busy={isWaiting}
        onOpen={(withdrawalPage) => controller.turnTo({ withdrawals: withdrawalPage })}
      />
      <ProofDetails items={withdrawals.list.map(proofOf)} track={`${track}.proof`} />
    </Panel>
  );
}

/** One fold for the whole list: who has to quote a number finds it by amount and time. */
const proofOf = ({ id, amount, createTime, channelOrderNo }: WalletWithdrawal) => ({
  label: `提现 #${id}`,
  value: [moneyText(amount), timeText(createTime), channelOrderNo && `微信转账单号 ${channelOrderNo}`].filter(Boolean).join(' · '),
});

interface WithdrawalRowProps {
  readonly row: WalletWithdrawal;
  readonly controller: WalletController;
  readonly isWaiting: boolean;
}

function WithdrawalRow({ row, controller, isWaiting }: WithdrawalRowProps) {
  const { amount, createTime } = row;
  const { label, tone } = standingOf(row);
  const failure = failureLineOf(row);
  const steps = stepsOf(row);
  const subject = `提现 ${moneyText(amount)}`;
  return (
    <li className="tv-row is-wrapping">
      <div className="tv-row-main">
        <strong>{`提现 · ${moneyText(amount)} · 微信零钱`}</strong>
        <small>{timeText(createTime, '时间待回读')}</small>
        {failure && <small>{failure}</small>}
      </div>
      <div className="tv-row-end">
        <span className={`tv-tag ${tone}`}>{label}</span>
        {canSync(row) && (
          <CommandButton
            look="is-small"
            text="刷新到账状态"
            subject={subject}
            disabled={isWaiting}
            track={`${track}.syncWithdraw`}
            onPress={() => controller.sync(row)}
          />
        )}
        {canCancel(row) && (
          <CommandButton
            look="is-small"
            text="取消"
            subject={subject}
            disabled={isWaiting}
            track={`${track}.cancelWithdraw`}
            onPress={() => controller.cancel(row)}
          />
        )}
      </div>
      {steps.length > 0 && (
        <div className="tv-row-more">
          <StepList steps={steps} label="提现进度" />
          {waitsForReceipt(row) && (
            <p className="tv-notice is-warning">
              <Smartphone className="tv-icon" aria-hidden />
              <span>微信已受理：请在微信中打开「Telvaro」小程序，进入「钱包」点击「确认收款」完成到账。</span>
            </p>
          )}
        </div>
      )}
    </li>
  );
}
