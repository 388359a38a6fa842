import { useState } from 'react';
import { Link } from 'react-router';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { copyText } from '#web/shared/ui/copyText.ts';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { connectionApi } from './integrationApi.ts';
import { executionTypeLabel } from './integrationLabels.ts';
import type { AssistantCredential } from './integrationRecords.ts';

const code = 'features/agent-integration/IntegrationPages';
/** Where the platform's server for assistants runs unless the service names another place. */
const defaultAddress = 'http://127.0.0.1:5199/mcp';

/** What an outside assistant's settings take over as it stands. */
export const mcpClientConfig = (url: string, credential: string): string =>
  JSON.stringify(
    { mcpServers: { telvaro: { type: 'streamableHttp', url, headers: { Authorization: `Bearer ${credential}` } } } },
    undefined,
    2,
  );

interface AssistantCredentialCardProps {
  readonly credential: AssistantCredential;
  readonly channel: string;
}

/** Shows what an assistant is known by, this once: it is kept nowhere. */
export function AssistantCredentialCard({ credential: { id, credential }, channel }: AssistantCredentialCardProps) {
  const translate = useTranslate();
  const { data, isReading, error } = useLatestRead(connectionApi.assistantAddress, [], { fallback: '连接信息读取失败' });
  const [isShown, setShown] = useState(false);
  const [copied, setCopied] = useState<'yes' | 'no'>();
  const address = data || defaultAddress;
  const copy = async () => setCopied((await copyText(mcpClientConfig(address, credential))) ? 'yes' : 'no');
  return (
    <div className="tv-panels">
      <section className="tv-panel">
        <header className="tv-panel-head">
          <h3>{translate('凭证已生成，仅在此展示一次')}</h3>
        </header>
        <p>
          {translate(executionTypeLabel(channel))}
          {translate(' 安装时选择支持自定义请求头的远程 MCP 连接，填入服务地址和 Authorization。外部客户端兼容性需在实际安装后验证。')}
        </p>
        <FormField title="MCP 服务地址" hint="公开使用需由管理员配置可访问的 HTTPS 服务地址。">
          <input className="tv-input" readOnly value={address} aria-label={translate('MCP 服务地址')} />
        </FormField>
        <FormField title="访问凭证">
          <input
            className="tv-input"
            readOnly
            type={isShown ? 'text' : 'password'}
            autoComplete="off"
            value={credential}
            aria-label={translate('访问凭证')}
          />
        </FormField>
        <div className="tv-buttons">
          <CommandButton text={isShown ? '隐藏凭证' : '显示凭证'} track={`${code}.showCredential`} onPress={() => setShown(!isShown)} />
          <CommandButton
            look="is-primary"
            text="复制 MCP 配置"
            disabled={isReading || error !== ''}
            track={`${code}.copyConfig`}
            onPress={copy}
          />
          <Link className="tv-button is-quiet" to={`/agents/integrations/${encodeURIComponent(id)}`} data-track={`${code}.Link.10`}>
            {translate('完成并管理授权')}
          </Link>
        </div>
        <p className="tv-hint" role="status">
          {copied === 'yes' && translate('已复制，粘贴后请清理剪贴板。')}
        </p>
        {copied === 'no' && (
          <p className="tv-error" role="alert">
            {translate('复制失败，请检查浏览器剪贴板权限，或显示凭证后手动配置。')}
          </p>
        )}
        <p className="tv-hint">
          {translate(
            '验证顺序：保存连接 → 工具发现 → 查询服务 → 准备委托并读取回执。以下页面可查看服务端最近调用；这不能证明客户端完成全部安装。',
          )}
        </p>
      </section>
    </div>
  );
}
