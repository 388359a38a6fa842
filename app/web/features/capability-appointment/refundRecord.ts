import { isSet, pickText, type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { statusWord } from '#web/shared/format/text.ts';
import { refundWords } from './refundWords.ts';

export type AppointmentRefund = Readonly<ReturnType<typeof toRefund>>;

/** How the money of an appointment goes back. Texts that it does not have are empty. */
export const toRefund = (row: Row) => ({
  status: statusWord(pickText(row, 'refundStatus', 'status')) || standInStatus(row),
  isRefunded: isSet(row, 'refunded'),
  externalStatus: statusWord(row.externalStatus),
  /** What the payment channel says of its part, and the platform's own accounts of theirs. */
  channelStatus: pickText(row, 'channelRefundStatus', 'channelStatus', 'externalStatus'),
  accountsStatus: pickText(row, 'reconciliationStatus', 'internalStatus'),

  paidAmount: pickText(row, 'paymentAmount'),
  amount: pickText(row, 'refundAmount', 'refundableAmount', 'requestedAmount'),
  feeAmount: pickText(row, 'feeAmount') || '0',

  refundNo: pickText(row, 'outRefundNo', 'refundOrderId', 'refundId', 'id'),
  channelRefundNo: pickText(row, 'externalRefundId', 'channelRefundId'),
  paymentOrderId: pickText(row, 'paymentOrderId'),
  requestKey: pickText(row, 'requestKey', 'refundRequestId'),

  reason: pickText(row, 'reason'),
  failure: pickText(row, 'failedReason', 'errorMessage'),
  nextAction: pickText(row, 'nextAction'),

  requestTime: pickText(row, 'requestTime', 'requestedTime', 'createTime'),
  acceptedTime: pickText(row, 'channelAcceptedTime'),
  paidOutTime: pickText(row, 'channelSucceededTime', 'externalSucceededTime', 'externalSuccessTime'),
  reconciledTime: pickText(row, 'reconciledTime', 'completedTime', 'externalSuccessTime'),
  events: readList(row.timeline).map((entry) => toEvent(recordOrEmpty(entry))),
});

/** The channel speaks for the whole refund where nobody else does. That it has paid is not the end: the accounts are still open. */
function standInStatus(row: Row): string {
  const word = statusWord(row.externalStatus);
  return refundWords.channelDone.has(word) ? 'channel_succeeded' : word;
}

const toEvent = (row: Row) => ({ word: statusWord(pickText(row, 'code', 'status')), time: pickText(row, 'time', 'createTime') });
