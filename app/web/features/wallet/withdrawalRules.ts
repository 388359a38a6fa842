import { centsText, parseCents } from '#web/shared/format/money.ts';
import { stateInWords } from '#web/shared/format/statusLabels.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { type Step, stepsUntil } from '#web/shared/ui/StepList.tsx';
import type { WalletSummary, WalletWithdrawal, WithdrawRequest } from './walletApi.ts';

/** What is typed into the application for a withdrawal. */
export type WithdrawalForm = typeof blankWithdrawal;
export const blankWithdrawal = { amount: '', realName: '' };

const centsOf = (yuan: number) => Math.round(yuan * 100);

/** Empty for an amount that may be withdrawn, and for none. */
export function amountErrorOf(typed: string, { minWithdrawAmount = 0, availableBalance = 0 }: WalletSummary): string {
  if (!typed.trim()) return '';
  const cents = parseCents(typed.trim());
  if (cents === undefined) return '请输入有效金额，最多保留两位小数';
  if (cents === 0) return '提现金额须大于 0';
  if (cents < centsOf(minWithdrawAmount)) return `单笔提现不能低于 ${moneyText(minWithdrawAmount)}`;
  return cents > centsOf(availableBalance) ? '提现金额不能超过可用余额' : '';
}

/** WeChat compares the name of who receives a large amount. */
export function needsName(typed: string, summary: WalletSummary): boolean {
  const cents = parseCents(typed.trim());
  const { nameRequiredAmount } = summary;
  return cents !== undefined && nameRequiredAmount !== undefined && !amountErrorOf(typed, summary) && cents >= centsOf(nameRequiredAmount);
}

const isLegalName = (typed: string) => /^[\u4E00-\u9FA5\u00B7]{2,16}$/.test(typed.trim());

export const nameErrorOf = (typed: string) => (typed.trim() && !isLegalName(typed) ? '请填写与微信实名一致的 2-16 个汉字姓名' : '');

/** What is sent for the form; nothing while it cannot be. 10 and 10.00 are the same withdrawal. */
export function requestOf({ amount, realName }: WithdrawalForm, summary: WalletSummary): WithdrawRequest | undefined {
  const cents = parseCents(amount.trim());
  if (cents === undefined || amountErrorOf(amount, summary) || summary.availableBalance === undefined || !summary.withdrawReady)
    return undefined;
  if (!needsName(amount, summary)) return { amount: centsText(cents) };
  return isLegalName(realName) ? { amount: centsText(cents), realName: realName.trim() } : undefined;
}

interface Standing {
  readonly label: string;
  readonly tone: '' | 'is-info' | 'is-warning' | 'is-success' | 'is-error';
}

const standings = new Map<string, Standing>(
  Object.entries({
    pending_first_review: { label: '等待初审', tone: 'is-info' },
    awaiting_second_review: { label: '等待异人复审', tone: 'is-info' },
    completed: { label: '已到账微信零钱', tone: 'is-success' },
    cancelled_released: { label: '已取消，余额已退回', tone: '' },
    rejected_released: { label: '审核未通过，余额已退回', tone: 'is-error' },
    failed_released: { label: '未到账，余额已退回', tone: 'is-error' },
    timeout_released: { label: '确认未出款，余额已退回', tone: 'is-error' },
    legacy_review: { label: '历史申请待核查', tone: '' },
  }),
);

/** How far WeChat is, while the service pays out. */
const transfers = new Map<string, Standing>(
  Object.entries({
    WAIT_USER_CONFIRM: { label: '待确认收款', tone: 'is-warning' },
    ACCEPTED: { label: '微信已受理', tone: 'is-info' },
    PROCESSING: { label: '微信转账中', tone: 'is-info' },
    TRANSFERING: { label: '微信转账中', tone: 'is-info' },
    CANCELING: { label: '转账撤销中', tone: 'is-info' },
  }),
);

export function standingOf({ workflowState, transferState }: WalletWithdrawal): Standing {
  if (workflowState === 'channel_processing') return transfers.get(transferState) ?? { label: '出款处理中', tone: 'is-info' };
  return standings.get(workflowState) ?? { label: stateInWords(workflowState), tone: '' };
}

const steps = [
  { key: 'pending_first_review', label: '初审' },
  { key: 'awaiting_second_review', label: '异人复审' },
  { key: 'channel_processing', label: '微信出款' },
  { key: 'received', label: '到账零钱' },
];

/** The way of a withdrawal that is under way; nothing for one that is over. */
export function stepsOf({ workflowState }: WalletWithdrawal): readonly Step[] {
  const position = steps.findIndex(({ key }) => key === workflowState);
  return position < 0 ? [] : stepsUntil(steps, position);
}

const unpaidCodes = ['CHANNEL_TIMEOUT', 'TRANSFER_NOT_FOUND'];

/** Why a withdrawal failed, where its state does not say it already. */
export function failureLineOf({ failureMessage, failureCode }: WalletWithdrawal): string {
  if (failureMessage) return failureMessage;
  if (!failureCode || failureCode === 'USER_CANCELLED' || failureCode.endsWith('_REJECTED')) return '';
  return unpaidCodes.includes(failureCode) ? '微信确认未出款' : '微信转账未成功';
}

export const waitsForReceipt = ({ workflowState, transferState }: WalletWithdrawal) =>
  workflowState === 'channel_processing' && transferState === 'WAIT_USER_CONFIRM';
export const canSync = ({ workflowState, payoutMode }: WalletWithdrawal) =>
  workflowState === 'channel_processing' && payoutMode !== 'manual_legacy';
export const canCancel = ({ workflowState }: WalletWithdrawal) => workflowState === 'pending_first_review';
/** Its money is back in the balance, and will not be paid out any more. */
export const isReleased = ({ workflowState }: WalletWithdrawal) => workflowState.endsWith('_released');
