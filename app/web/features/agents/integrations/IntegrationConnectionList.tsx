import { Link } from 'react-router';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { unlessDone } from '#web/shared/commands/confirmWrite.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { IntegrationEmptyState, IntegrationNotices, IntegrationStateTag } from './IntegrationStatus.tsx';
import { connectionApi } from './integrationApi.ts';
import { executionTypeLabel } from './integrationLabels.ts';
import type { IntegrationConnection } from './integrationRecords.ts';
import { useIntegrationAction } from './useIntegrationAction.ts';

const code = 'features/agent-integration/IntegrationPages';

/** The user's ways to outside platforms. */
export function IntegrationConnectionList() {
  const translate = useTranslate();
  const read = useLatestRead(connectionApi.list, [], { fallback: '连接读取失败', keepOld: true });
  const action = useIntegrationAction();
  const { data: connections = [], isReading, error, refresh } = read;

  const verify = ({ id }: IntegrationConnection) => action.run(() => connectionApi.verify(id), refresh, refresh);
  const disable = async ({ id, revision }: IntegrationConnection) => {
    if (!(await businessDialog.confirm('停用后将不能发起新的第三方执行，在途订单需要继续处理。'))) return;
    const isDisabled = async () => (await connectionApi.read(id)).status === 'disabled';
    await action.run(() => unlessDone(connectionApi.disable(id, revision), isDisabled), refresh, refresh);
  };
  return (
    <>
      <PageSubject text="Telvaro调用扣子或 Dify。连接验证与业务试运行分别检查。">
        <RefreshButton isReading={isReading} track={`${code}.reload`} onPress={refresh} />
        {connections.length > 0 && (
          <Link className="tv-button is-primary" to="/agents/connections/new" data-track={`${code}.Link.2`}>
            {translate('新增连接')}
          </Link>
        )}
      </PageSubject>
      <IntegrationNotices read={read} action={action} />
      {connections.length > 0 && (
        <div className="tv-panels">
          <ul className="tv-panel tv-rows">
            {connections.map((connection) => (
              <ConnectionRow
                key={connection.id}
                connection={connection}
                busy={action.busy}
                onVerify={() => verify(connection)}
                onDisable={() => disable(connection)}
              />
            ))}
          </ul>
        </div>
      )}
      {connections.length === 0 && !isReading && !error && <IntegrationEmptyState text="暂无第三方连接，先添加你有权使用的测试应用。" />}
    </>
  );
}

interface ConnectionRowProps {
  readonly connection: IntegrationConnection;
  readonly busy: boolean;
  readonly onVerify: () => void;
  readonly onDisable: () => void;
}

function ConnectionRow({ connection, busy, onVerify, onDisable }: ConnectionRowProps) {
  const translate = useTranslate();
  const { id, name, provider, status, boundAgents, baseUrl, lastVerifiedAt } = connection;
  return (
    <li className="tv-row is-wrapping">
      <div className="tv-row-main">
        <strong>
          {name} <IntegrationStateTag value={status} />
        </strong>
        <small>
          {translate(executionTypeLabel(provider))} · 已绑定 {boundAgents} 个智能体
        </small>
        <small className="connection-address">{baseUrl}</small>
        <small>
          {translate('连接验证：')}
          {timeText(lastVerifiedAt, translate('尚未验证'))}
        </small>
      </div>
      <div className="tv-row-end">
        <Link className="tv-button is-small" to={`/agents/connections/${encodeURIComponent(id)}`} data-track={`${code}.Link.3`}>
          {translate('编辑配置')}
        </Link>
        <CommandButton look="is-small" text="验证连接" disabled={busy} track={`${code}.verify`} onPress={onVerify} />
        <CommandButton
          look="is-small is-danger"
          text="停用"
          disabled={busy || status === 'disabled'}
          track={`${code}.disable`}
          onPress={onDisable}
        />
      </div>
    </li>
  );
}
