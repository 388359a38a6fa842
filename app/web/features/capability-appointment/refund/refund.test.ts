/*
 * Runs raw rows through `toRefund` and then through the progress functions, so the spelling of the
 * service is tested along with the rules. The tables cover the stage with its timeline and the
 * texts for channel, accounts and next step; the last test covers the times.
 */
import { expect, test } from 'vitest';
import { toRefund } from '#web/features/capability-appointment/refundRecord.ts';
import {
  refundChannelStatusText,
  refundNextResponsibility,
  refundProgressState,
  refundReconciliationText,
  refundTimeline,
} from './refundProgress.ts';

// The four tones follow the order of the steps: request, acceptance, channel result, accounts.
// With `pending` and `human_review` the channel has not accepted yet, so both channel steps show
// the error. With `failed` alone the acceptance counts as done and only the result is wrong.
test.each([
  ['only a flag', { refunded: true }, '退款完成', 'done done done done'],
  [
    'a channel and accounts that are done',
    { status: 'processing', channelStatus: 'success', internalStatus: 'reconciled' },
    '退款完成',
    'done done done done',
  ],
  ['a success beside an older exception', { refundStatus: 'Refunded', channelStatus: 'failed' }, '退款完成', 'done done done done'],
  ['a channel that has paid', { status: 'channel-succeeded' }, '渠道成功，账务核对中', 'done done done current'],
  ['nothing but the success of the channel', { externalStatus: 'success' }, '渠道成功，账务核对中', 'done done done current'],
  [
    'a channel that is further than the platform',
    { status: 'processing', externalStatus: 'success' },
    '渠道成功，账务核对中',
    'done done done current',
  ],
  ['accounts that disagree', { channelStatus: 'success', internalStatus: 'reconcile_failed' }, '退款待人工核对', 'done done done error'],
  ['a failure', { status: 'failed' }, '退款待人工核对', 'done done error pending'],
  [
    'a failure before the channel took it',
    { status: 'pending', internalStatus: 'human_review' },
    '退款待人工核对',
    'done error error pending',
  ],
  ['a request', { status: 'queued' }, '退款申请已提交', 'done current pending pending'],
  ['a channel at work', { externalStatus: 'processing' }, '退款处理中', 'done done current pending'],
  ['no word at all', {}, '退款处理中', 'done current pending pending'],
])('a refund with %s', (_name, row, label, tones) => {
  const refund = toRefund(row);
  const progress = refundProgressState(refund);
  expect([
    progress.label,
    refundTimeline(refund, progress)
      .map(({ tone }) => tone)
      .join(' '),
  ]).toEqual([label, tones]);
});

// In the first row `nextAction` is passed over, since a paid refund waits for the accounts of the
// platform. In the second the refund is stuck, and there the advice of the service comes first.
test.each([
  [{ status: 'channel_succeeded', nextAction: '等待' }, '渠道成功', '核对处理中', '平台完成内部账务核对'],
  [{ channelStatus: 'failed', internalStatus: 'waiting', nextAction: '联系客服' }, '渠道处理异常', '等待渠道结果', '联系客服'],
  [{ externalStatus: '处理中' }, '处理中', '等待渠道结果', '支付渠道返回退款结果'],
  [{ refunded: 1 }, '渠道成功', '账务核对完成', '用户核对实际到账记录'],
])('the two sides of %j', (row, channel, accounts, next) => {
  const refund = toRefund(row);
  const progress = refundProgressState(refund);
  expect([
    refundChannelStatusText(refund, progress),
    refundReconciliationText(refund, progress),
    refundNextResponsibility(refund, progress),
  ]).toEqual([channel, accounts, next]);
});

test('times come from the record, else from its events', () => {
  // The request has a time of its own. The acceptance has only an event, whose `Channel-Accepted`
  // must match `channel_accepted`.
  const refund = toRefund({ requestTime: '刚刚', timeline: [{ status: 'Channel-Accepted', createTime: '2026-12-30 09:05:00' }] });
  const times = refundTimeline(refund, refundProgressState(refund)).map(({ time }) => time);
  // A time that cannot be parsed stays as it is, and a parsed one has a no-break space between
  // date and hour. The last two steps have neither field nor event and show what they wait for.
  expect(times).toEqual(['刚刚', '2026-12-30\u00a009:05', '等待渠道结果', '等待账务核对']);
});
