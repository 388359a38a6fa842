import { useEffect, useState } from 'react';
import { Link } from 'react-router';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { createRequestKeys, payloadSignature } from '#web/shared/commands/requestKeys.ts';
import { useKeptFields } from '#web/shared/commands/useKeptFields.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CheckField } from '#web/shared/ui/CheckField.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { IntegrationForm } from './IntegrationForm.tsx';
import { IntegrationNotices, IntegrationStateTag, IntegrationStatusLine, NothingToChange } from './IntegrationStatus.tsx';
import { outsideAgentApi } from './integrationApi.ts';
import { executionTypeLabel, providerCostText } from './integrationLabels.ts';
import type { IntegrationTestRun } from './integrationRecords.ts';
import { StructuredInputs, toInputValues } from './StructuredInputs.tsx';
import { useIntegrationAction } from './useIntegrationAction.ts';

const code = 'features/agent-integration/IntegrationPages';

const movingStates = ['prepared', 'submitting', 'running'];
/** The platform knows more of such a run than is known here. */
const askableStates = ['unknown', 'waiting_action', 'running'];
const endStates = ['succeeded', 'failed'];

/** Tries what an agent calls on its platform, with real inputs. */
export function IntegrationTestRunPage({ agentId }: { readonly agentId: BusinessId }) {
  const translate = useTranslate();
  const binding = useLatestRead((signal) => outsideAgentApi.binding(agentId, signal), [agentId], {
    fallback: '绑定读取失败',
    keepOld: true,
  });
  const runs = useLatestRead((signal) => outsideAgentApi.tests(agentId, signal), [agentId], { fallback: '试运行读取失败', keepOld: true });
  const action = useIntegrationAction();
  const { executionType = '', inputs: fields = [], isConfigured = false } = binding.data ?? {};
  const [typed = {}, write] = useKeptFields(`agent-test:${agentId}`, toInputValues);
  // The service may have got other fields since they were filled in.
  const inputs = Object.fromEntries(Object.entries(typed).filter(([name]) => fields.some((field) => field.name === name)));
  const [isConsenting, setConsenting] = useState(false);
  const [keys] = useState(createRequestKeys);
  /** What was the newest run when the last test was sent. */
  const [sentAfter, setSentAfter] = useState<{ readonly runId: BusinessId | undefined }>();

  const newest = runs.data?.[0];
  const isUnderWay = newest !== undefined && !endStates.includes(newest.state);
  const isMoving = newest !== undefined && movingStates.includes(newest.state);
  // A test whose answer was lost has begun all the same once it stands in the list.
  const hasBegun = sentAfter !== undefined && sentAfter.runId !== newest?.id;
  const { refresh } = runs;
  useEffect(() => (isMoving ? pollWhileVisible({ everyMs: 5_000, tick: refresh }) : undefined), [isMoving, refresh]);

  const start = () => {
    // The same test is not paid for twice. One that has failed may be tried again once the platform was mended, and that only once.
    const lastFailure = runs.data?.find(({ state }) => state === 'failed')?.id;
    const requestId = keys.keyFor(payloadSignature([inputs, lastFailure]));
    setSentAfter({ runId: newest?.id });
    void action.run(() => outsideAgentApi.test(agentId, inputs, requestId), refresh, refresh);
  };
  const ask = (runId: BusinessId) => {
    setSentAfter(undefined);
    void action.run(() => outsideAgentApi.reconcile(runId), refresh, refresh);
  };
  const isClosed = action.busy || isUnderWay || binding.error !== '';
  if (binding.error && !binding.data) return <NothingToChange read={binding} />;
  return (
    <>
      <PageSubject
        title="业务试运行"
        text={['本次会把填写内容发送至', executionTypeLabel(executionType), '，可能消耗该平台额度。连接验证成功不等于业务可用。']
          .map(translate)
          .join('')}
      />
      <Notice tone="info" text={binding.data && !isConfigured ? translate('绑定第三方服务后才能试运行。') : ''}>
        <Link className="tv-button is-small" to={`/agents/${encodeURIComponent(agentId)}/external-service`} data-track={`${code}.Link.14`}>
          {translate('去绑定服务')}
        </Link>
      </Notice>
      <IntegrationForm
        status={
          <IntegrationStatusLine
            read={binding}
            action={hasBegun ? { ...action, error: '' } : action}
            missing={isConfigured && !isUnderWay && !isConsenting && '填写后请勾选最后的同意。'}
          />
        }
        submitLabel="执行一次测试"
        disabled={isClosed || !isConsenting || !isConfigured}
        busy={action.busy}
        track={`${code}.startTest`}
        actions={<RefreshButton label="查询进度" look="" isReading={runs.isReading} track={`${code}.reloadRuns`} onPress={refresh} />}
        onSubmit={start}
      >
        <fieldset className="tv-panel" disabled={isClosed}>
          <StructuredInputs fields={fields} value={inputs} onChange={write} disabled={isClosed} />
          <CheckField
            label="我有权提供这些资料，并同意发送至该第三方平台进行试运行。"
            checked={isConsenting}
            track={`${code}.consent`}
            onChange={setConsenting}
          />
        </fieldset>
      </IntegrationForm>
      <IntegrationNotices read={runs} />
      {runs.data && runs.data.length > 0 && (
        <ul className="tv-panels">
          {runs.data.map((run, index, { length }) => (
            <TestRun key={run.id} run={run} number={length - index} agentId={agentId} busy={action.busy} onAsk={() => ask(run.id)} />
          ))}
        </ul>
      )}
    </>
  );
}

interface TestRunProps {
  readonly run: IntegrationTestRun;
  /** The oldest is the first. */
  readonly number: number;
  readonly agentId: BusinessId;
  readonly busy: boolean;
  readonly onAsk: () => void;
}

function TestRun({ run: { id, bindingId, state, cost, result, errorCode }, number, agentId, busy, onAsk }: TestRunProps) {
  const translate = useTranslate();
  return (
    <li className="tv-panel">
      <header className="tv-panel-head">
        <h3>{`${translate('运行')} ${number}`}</h3>
        <IntegrationStateTag value={state} />
      </header>
      <p className="tv-hint">
        {translate('成本：')}
        {translate(providerCostText(cost))}
      </p>
      {result && <p className="tv-well tv-lines">{result}</p>}
      {errorCode && <p className="tv-error">{errorCode}</p>}
      {askableStates.includes(state) && (
        <>
          <p className="tv-hint">{translate('仅核对原运行。没有原运行编号时请到供应商后台核对，避免重复计费。')}</p>
          <CommandButton text="查询原运行" disabled={busy} track={`${code}.reconcile`} onPress={onAsk} />
        </>
      )}
      {state === 'succeeded' && (
        <Link className="tv-button is-soft" to={`/agents/listing?agentId=${encodeURIComponent(agentId)}`} data-track={`${code}.Link.6`}>
          {translate('填写上架资料')}
        </Link>
      )}
      <ProofDetails
        items={[
          { label: '运行编号', value: id },
          { label: '配置编号', value: bindingId },
        ]}
        track={`${code}.proof`}
      />
    </li>
  );
}
