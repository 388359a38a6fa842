const words = (text: string): ReadonlySet<string> => new Set(text.split(' '));

/** What the service, the payment channel and the platform's accounts say of a refund, by what it means. */
export const refundWords = {
  done: words('success succeeded mock_succeeded refunded refund_completed completed reconciled'),
  requested: words('requested pending submitted queued'),
  /** Of the whole refund: the channel has paid, the accounts are still being checked. */
  reconciling: words('channel_succeeded channel_succeeded_reconciling reconciling'),
  stuck: words('failed error human_review manual_review reconciliation_required reconcile_failed'),

  channelDone: words('success succeeded mock_succeeded refunded completed'),
  accountsDone: words('success succeeded completed reconciled'),
};
