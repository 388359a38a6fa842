import { useState } from 'react';
import { Link } from 'react-router';
import { readServiceListing, type ServiceListing } from '#web/features/agents/serviceListing.ts';
import { userApi } from '#web/shared/account/userApi.ts';
import { pickText } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { CheckField } from '#web/shared/ui/CheckField.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { IntegrationForm } from './IntegrationForm.tsx';
import { IntegrationNotices, IntegrationStateTag, IntegrationStatusLine } from './IntegrationStatus.tsx';
import { assistantApi } from './integrationApi.ts';
import { executionTypeLabel } from './integrationLabels.ts';
import type { ExternalIntent } from './integrationRecords.ts';
import { ToldInputs } from './StructuredInputs.tsx';
import { useIntegrationAction } from './useIntegrationAction.ts';

const code = 'features/agent-integration/IntegrationPages';

/** Places the order that an outside assistant has prepared, or drops it. */
export function ExternalIntentConfirm({ id }: { readonly id: BusinessId }) {
  const translate = useTranslate();
  const read = useLatestRead((signal) => assistantApi.intent(id, signal), [id], { fallback: '委托读取失败', keepOld: true });
  const action = useIntegrationAction();
  const [isSure, setSure] = useState(false);
  const { data: intent, refresh } = read;
  const canConfirm = intent?.status === 'pending' && !intent.isExpired && !intent.orderId;

  const confirm = () =>
    action.run(
      () => assistantApi.confirm(id),
      (orderId) => action.goOn(`/agents/orders/${encodeURIComponent(orderId)}`, { replace: true }),
      refresh,
    );
  return (
    <>
      <PageSubject title="确认外部助手委托" text="请核对当前账号与资料去向。确认后只创建需求单，仍需卖家报价和本人付款。" />
      {/* How it ended the request itself tells, also when the answer was lost or another window was faster. */}
      {!canConfirm && <IntegrationNotices read={read} />}
      {intent && !canConfirm && (
        <div className="tv-panels">
          <IntentFacts id={id} intent={intent} />
          <div className="tv-panel">
            {intent.orderId ? (
              <Link
                className="tv-button is-primary"
                to={`/agents/orders/${encodeURIComponent(intent.orderId)}`}
                data-track={`${code}.Link.12`}
              >
                {translate('查看已建立的订单')}
              </Link>
            ) : (
              <p role="status">{translate('该委托已过期或不可确认，请回外部助手重新准备。')}</p>
            )}
          </div>
        </div>
      )}
      {intent && canConfirm && (
        <IntegrationForm
          status={<IntegrationStatusLine read={read} action={action} missing={!isSure && '核对后请勾选最后的确认。'} />}
          submitLabel="确认委托并等待报价"
          disabled={action.busy || !isSure}
          busy={action.busy}
          track={`${code}.confirmIntent`}
          actions={
            <CommandButton
              text="放弃委托"
              disabled={action.busy}
              track={`${code}.abandonIntent`}
              onPress={() => action.run(() => assistantApi.abandon(id), refresh, refresh)}
            />
          }
          onSubmit={confirm}
        >
          <IntentFacts id={id} intent={intent} />
          <div className="tv-panel">
            <CheckField
              label="我确认账号和需求正确，了解资料将交给服务卖家及其声明的执行平台，并有权提供这些资料。"
              checked={isSure}
              disabled={action.busy}
              track={`${code}.sure`}
              onChange={setSure}
            />
          </div>
        </IntegrationForm>
      )}
    </>
  );
}

interface IntentFactsProps {
  readonly id: BusinessId;
  readonly intent: ExternalIntent;
}

function IntentFacts({ id, intent: { channel, status, expiresAt, listingId, requirement, inputs } }: IntentFactsProps) {
  const translate = useTranslate();
  const userId = useCurrentUserId() ?? '';
  const { data: profile } = useLatestRead(userApi.getProfile, [userId], { fallback: '' });
  const service = useLatestRead((signal) => readServiceListing(listingId, signal), [listingId], { fallback: '服务读取失败' });
  // Whoever has several accounts knows them by their names.
  const name = profile ? pickText(profile, 'nickname') || `#${userId}` : '…';
  return (
    <section className="tv-panel">
      <header className="tv-panel-head">
        <h3>
          {translate(executionTypeLabel(channel))}
          {translate(' 准备的委托')}
        </h3>
        <IntegrationStateTag value={status} />
      </header>
      <Notice tone="error" text={translate(service.error)} />
      <Facts
        items={[
          ...(service.data ? serviceFacts(service.data) : []),
          { label: '当前账号', value: name },
          { label: '有效至', value: timeText(expiresAt) },
        ]}
      />
      <p>
        <Link to={`/agents/services/${encodeURIComponent(listingId)}`} data-track={`${code}.Link.13`}>
          {translate('查看服务、执行来源与资料要求')}
        </Link>
      </p>
      <h4>{translate('需求说明')}</h4>
      <p className="tv-well tv-lines">{requirement}</p>
      {!service.isReading && <ToldInputs values={inputs} fields={service.data?.inputs ?? []} />}
      <ProofDetails
        items={[
          { label: '委托编号', value: id },
          { label: '服务编号', value: listingId },
          { label: '账号', value: userId },
        ]}
        track={`${code}.proof`}
      />
    </section>
  );
}

/** What would be ordered, of whom, and who gets to see what was written for it. */
const serviceFacts = ({ title, agentName, publisherName, priceFloorAmount, isOutside, executionType }: ServiceListing) =>
  [
    { label: '服务', value: title },
    { label: '服务卖家', value: publisherName },
    { label: '执行智能体', value: agentName },
    { label: '参考起价', value: moneyText(priceFloorAmount, '—') },
    { label: '资料去向', value: isOutside ? `服务卖家及其${executionTypeLabel(executionType)}应用` : '服务卖家及其电脑上的智能体' },
  ].filter(({ value }) => value);
