import { Cloud, Code, type LucideIcon, Monitor } from 'lucide-react';
import { useState } from 'react';
import {
  type AgentToolEntry,
  agentTools,
  agentToStart,
  codexConnections,
  isConnectable,
  toolFilters,
  toolKind,
} from '#web/features/agents/local/agentTools.ts';
import { useLocalConnectorState } from '#web/shared/connector/useLocalConnectorState.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CatalogFilterChips } from '#web/shared/ui/CatalogFilterChips.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import type { AgentRegistry } from './useAgentRegistry.ts';
import './registry.css';

const code = 'pages/AgentToolCatalog';

interface AgentToolCatalogProps {
  readonly registry: AgentRegistry;
}

/** The tools that run agents on a computer, with the switch of the one that can be connected. */
export function AgentToolCatalog({ registry }: AgentToolCatalogProps) {
  const translate = useTranslate();
  const { isReading } = registry;
  const { readError } = registry.state;
  const [filter, setFilter] = useState<keyof typeof toolFilters>('all');
  const shown = agentTools.filter(toolFilters[filter].has);
  return (
    <section className="tv-stack" aria-label={translate('本地智能体工具')}>
      <header className="tv-panel-head">
        <h3>{translate('选择你的智能体')}</h3>
        <p>{translate('开启后仅在当前电脑可调用。需要的配置，会在开启时提示。')}</p>
        <RefreshButton label="刷新状态" isReading={isReading} track={`${code}.onRefresh`} onPress={registry.refresh} />
      </header>
      <div className="local-filter">
        <CatalogFilterChips
          label="工具筛选"
          hidesLabel
          options={Object.entries(toolFilters).map(([value, { label }]) => ({ value, label }))}
          selected={filter}
          onPick={(value) => setFilter(value as typeof filter)}
          track={`${code}.setFilter`}
        />
        <span className="tv-count" role="status">{`${shown.length} ${translate('个工具')}`}</span>
      </div>
      <Notice tone="error" text={readError} />
      <ul className="local-tools">
        {shown.map((entry) => (
          <li key={entry.id} className="tv-card local-tool">
            <ToolHead entry={entry} />
            {isConnectable(entry) ? (
              <CodexSwitch registry={registry} />
            ) : (
              <footer>
                <span>{translate('适配后开放使用')}</span>
                <span className="tv-muted">{translate('未对接')}</span>
              </footer>
            )}
          </li>
        ))}
      </ul>
    </section>
  );
}

const kinds: Record<ReturnType<typeof toolKind>, { readonly label: string; readonly Icon: LucideIcon }> = {
  open: { label: '开源 Agent', Icon: Code },
  cloud: { label: '云端模型', Icon: Cloud },
  desktop: { label: '桌面 / 开发工具', Icon: Monitor },
};

function ToolHead({ entry }: { readonly entry: AgentToolEntry }) {
  const translate = useTranslate();
  const { label, Icon } = kinds[toolKind(entry)];
  return (
    <>
      <header>
        <Icon className="tv-icon" aria-hidden />
        <div>
          <h4>{translate(entry.name)}</h4>
          <small>{translate(label)}</small>
        </div>
        <span className={`tv-tag ${isConnectable(entry) ? 'is-success' : ''}`}>
          {translate(isConnectable(entry) ? '已对接' : '未对接')}
        </span>
      </header>
      <p>{translate(entry.description)}</p>
    </>
  );
}

function CodexSwitch({ registry: { state, isReading, busy, openSetup, disconnectAll } }: AgentToolCatalogProps) {
  const translate = useTranslate();
  const { localConnectedIds } = useLocalConnectorState();
  const { data: agents = [], readError } = state;
  const local = agents.filter(({ isLocal }) => isLocal);
  const connected = codexConnections(local, localConnectedIds);
  const isOn = connected.length > 0;
  const standing = isOn ? `${connected.length} 个本机连接可用` : translate('本机尚未开启');
  return (
    <>
      <footer>
        <span role="status">{isReading ? translate('正在读取状态') : readError ? translate('状态读取失败') : standing}</span>
        <label className="local-switch">
          {translate(isOn ? '断开' : '开启')}
          <input
            className="tv-switch"
            type="checkbox"
            role="switch"
            aria-checked={isOn}
            aria-label={translate('Codex 本机连接开关')}
            checked={isOn}
            disabled={isReading || busy || readError !== ''}
            data-track={`${code}.toggle`}
            onChange={() => (isOn ? disconnectAll(connected) : openSetup(agentToStart(local)))}
          />
        </label>
      </footer>
      {connected.length > 1 && (
        <ul className="tv-rows local-connections">
          {connected.map((agent) => (
            <li key={agent.id} className="tv-row">
              <span className="tv-row-main">{agent.displayName}</span>
              <CommandButton
                look="is-link is-small"
                text="断开此连接"
                subject={agent.displayName}
                disabled={busy}
                track={`${code}.onStop`}
                onPress={() => disconnectAll([agent])}
              />
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
