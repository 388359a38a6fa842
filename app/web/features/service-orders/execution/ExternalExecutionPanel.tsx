import { integrationApi } from '#web/features/agents/integrations/integrationApi.ts';
import { executionTypeLabel, integrationStateLabel, providerCostText } from '#web/features/agents/integrations/integrationLabels.ts';
import type { ServiceOrder } from '#web/features/service-orders/serviceOrderRecords.ts';
import { rowsOf, textsOf } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';

const track = 'features/catalog/ExternalExecutionPanel';

interface ExternalExecutionPanelProps {
  /** As it was read last: another object after each reading, and then these runs are read again, too. */
  readonly order: ServiceOrder;
}

/** The runs that an outside platform has made for an order. They are looked at apart, as that platform may take its time. */
export function ExternalExecutionPanel({ order }: ExternalExecutionPanelProps) {
  const {
    data = [],
    isReading,
    error,
    refresh,
  } = useLatestRead((signal) => readOutsideRuns(order.id, signal), [order], {
    fallback: '执行记录读取失败',
    keepOld: true,
  });
  if (data.length === 0 && !error) return null;
  return (
    <section className="tv-panel" aria-label="第三方执行状态">
      <header className="tv-panel-head">
        <h2>第三方执行状态</h2>
        <button className="tv-button is-link is-small" type="button" aria-busy={isReading} data-track={`${track}.query`} onClick={refresh}>
          查询执行状态
        </button>
      </header>
      <Notice tone="error" text={error} />
      <ol className="tv-rows">
        {data.map(({ id, executionType, state, cost, result }) => (
          <li key={id} className="tv-row">
            <div className="tv-row-main">
              <strong>{`${executionTypeLabel(executionType)} · ${integrationStateLabel(state)}`}</strong>
              <small>{`供应商成本（卖家承担）：${cost}`}</small>
              {isOpenAbroad(state) && (
                <p className="tv-hint">
                  订单付款状态与远程结果分别记录。当前只核对原运行，不重复提交；你可以继续通过订单沟通和退款争议入口处理。
                </p>
              )}
              {result && <p className="tv-lines">{result}</p>}
            </div>
          </li>
        ))}
      </ol>
      <ProofDetails
        items={data.map(({ id, remoteId }) => ({ label: `运行 #${id}`, value: `原运行编号：${remoteId || '上游尚未返回'}` }))}
        track={`${track}.proof`}
      />
    </section>
  );
}

const isOpenAbroad = (state: string) => state === 'unknown' || state === 'waiting_action';

const readOutsideRuns = async (orderId: BusinessId, signal: AbortSignal) =>
  rowsOf(await integrationApi.get(`/aiagent/service-order/${pathPart(orderId)}/external-execution`, signal)).map((row) => ({
    ...textsOf(row, 'id', 'executionType', 'state', 'remoteId', 'result'),
    cost: providerCostText(row.costJson),
  }));
