import { ChevronRight } from 'lucide-react';
import { Link } from 'react-router';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { IntegrationEmptyState, IntegrationNotices, IntegrationStateTag } from './IntegrationStatus.tsx';
import { assistantApi } from './integrationApi.ts';
import { executionTypeLabel } from './integrationLabels.ts';

const code = 'features/agent-integration/IntegrationPages';

/** The outside assistants that may act for the user here. */
export function AssistantInstallationList() {
  const translate = useTranslate();
  const read = useLatestRead(assistantApi.list, [], { fallback: '授权读取失败', keepOld: true });
  const { data: installations = [], isReading, error, refresh } = read;
  return (
    <>
      <PageSubject text="让扣子或 WorkBuddy 查询市场、准备委托，并查看本授权关联订单。正式委托由你在Telvaro确认。">
        <RefreshButton isReading={isReading} track={`${code}.reload.2`} onPress={refresh} />
        {installations.length > 0 && (
          <Link className="tv-button is-primary" to="/agents/integrations/new" data-track={`${code}.Link.8`}>
            {translate('创建外部授权')}
          </Link>
        )}
      </PageSubject>
      <IntegrationNotices read={read} />
      {installations.length > 0 && (
        <div className="tv-panels">
          <div className="tv-panel tv-rows">
            {installations.map(({ id, channel, status, expiresAt, lastUsedAt }) => (
              <Link
                key={id}
                className="tv-row is-wrapping"
                to={`/agents/integrations/${encodeURIComponent(id)}`}
                data-track={`${code}.Link.9`}
              >
                <div className="tv-row-main">
                  <strong>
                    {translate(executionTypeLabel(channel))} <IntegrationStateTag value={status} />
                  </strong>
                  <small>
                    {translate('有效至 ')}
                    {timeText(expiresAt)}
                  </small>
                  <small>
                    {translate('最近调用：')}
                    {timeText(lastUsedAt, translate('尚无调用'))}
                  </small>
                </div>
                <span className="tv-row-end">
                  {translate('管理授权与查看安装指引')}
                  <ChevronRight className="tv-icon is-small" aria-hidden />
                </span>
              </Link>
            ))}
          </div>
        </div>
      )}
      {installations.length === 0 && !isReading && !error && <IntegrationEmptyState text="还没有外部助手连接。" />}
    </>
  );
}
