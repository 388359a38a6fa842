import { ChevronRight } from 'lucide-react';
import { Link } from 'react-router';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { assistantApi } from './integrationApi.ts';
import { channelListLabel, executionTypeLabel } from './integrationLabels.ts';

const track = 'features/agent-integration/PreparedOrders';

/** The orders that outside assistants have prepared, and that only their user can place. Without any there is nothing to show. */
export function PreparedOrders() {
  const translate = useTranslate();
  const { data, isReading, error, refresh } = useLatestRead(readPrepared, [], { fallback: '委托读取失败', keepOld: true });
  useAutoRefresh(refresh, () => !isReading, toldByNotices);
  const { orders = [], unread = [] } = data ?? {};
  const fault = error || (unread.length > 0 ? `${channelListLabel(unread)}准备的委托没有读到` : '');
  if (orders.length === 0 && !fault) return null;
  return (
    <div className="tv-panels">
      <Panel title="外部助手准备的委托" text="确认后才会交给卖家报价。">
        <Notice tone="error" text={translate(fault)}>
          <RefreshButton label="重新读取" look="is-small" isReading={isReading} track={`${track}.reload`} onPress={refresh} />
        </Notice>
        <ul className="tv-rows">
          {orders.map(({ id, channel, requirement, expiresAt }) => (
            <li key={id}>
              <Link className="tv-row is-wrapping" to={`/agents/external-requests/${encodeURIComponent(id)}`} data-track={`${track}.open`}>
                <span className="tv-row-main">
                  <strong className="tv-cut">{requirement}</strong>
                  <small>{`${translate(executionTypeLabel(channel))} · ${translate('有效至 ')}${timeText(expiresAt)}`}</small>
                </span>
                <span className="tv-row-end">
                  <span className="tv-tag is-warning">{translate('待你确认')}</span>
                  <ChevronRight className="tv-icon is-small" aria-hidden />
                </span>
              </Link>
            </li>
          ))}
        </ul>
      </Panel>
    </div>
  );
}

/** The service lists them only by the assistant that has prepared them. What cannot be read hides nothing else. */
async function readPrepared(signal: AbortSignal) {
  const unread = new Set<string>();
  const without = (channel: string) => () => {
    unread.add(channel);
    return undefined;
  };
  const assistants = await assistantApi.list(signal);
  const orders = assistants.map(async ({ id: assistantId, channel }) => {
    const assistant = await assistantApi.read(assistantId, signal).catch(without(channel));
    const pending = assistant?.intents.filter(({ status, orderId }) => status === 'pending' && !orderId) ?? [];
    return Promise.all(pending.map(({ id }) => assistantApi.intent(id, signal).then((intent) => ({ id, ...intent }), without(channel))));
  });
  const found = (await Promise.all(orders)).flat().filter((order) => order !== undefined);
  return { orders: found.filter(({ isExpired }) => !isExpired), unread: [...unread] };
}
