import { Link } from 'react-router';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { toldByNotices, useKeptFresh } from '#web/shared/async/useKeptFresh.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { assistantApi } from './integrationApi.ts';
import { executionTypeLabel } from './integrationLabels.ts';

/** The orders that outside assistants have prepared, and that only their user can place. Without any there is nothing to show. */
export function PreparedOrders() {
  const translate = useTranslate();
  const { data = [], loading, reload } = useLatestRead(readPrepared, [], { fallback: '', keepOld: true });
  useKeptFresh(reload, () => !loading, toldByNotices);
  if (data.length === 0) return null;
  return (
    <div className="tv-panels">
      <Panel title="外部助手准备的委托" text="确认后才会交给卖家报价。">
        <ul className="tv-rows">
          {data.map(({ id, channel, requirement, expiresAt }) => (
            <li key={id}>
              <Link
                className="tv-row is-wrapping"
                to={`/agents/external-requests/${encodeURIComponent(id)}`}
                data-track="features/agent-integration/PreparedOrders.open"
              >
                <span className="tv-row-main">
                  <strong className="tv-cut">{requirement}</strong>
                  <small>{`${translate(executionTypeLabel(channel))} · ${translate('有效至 ')}${timeText(expiresAt)}`}</small>
                </span>
                <span className="tv-row-end">
                  <span className="tv-tag is-warning">{translate('待你确认')}</span>
                </span>
              </Link>
            </li>
          ))}
        </ul>
      </Panel>
    </div>
  );
}

/** The service lists them only by the assistant that has prepared them. */
async function readPrepared(signal: AbortSignal) {
  const assistants = await assistantApi.list(signal);
  const details = await Promise.all(assistants.map(({ id }) => assistantApi.read(id, signal)));
  const pending = details.flatMap(({ intents }) => intents.filter(({ status, orderId }) => status === 'pending' && !orderId));
  const prepared = await Promise.all(pending.map(async ({ id }) => ({ id, ...(await assistantApi.intent(id, signal)) })));
  return prepared.filter(({ isExpired }) => !isExpired);
}
