import { Bot } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { Link } from 'react-router';
import { LocalConnectorSetup } from '#web/features/agents/local/LocalConnectorSetup.tsx';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import type { ToldOutcome } from '#web/shared/commands/recordController.ts';
import { placeOf } from '#web/shared/connector/agentPlace.ts';
import { useLocalConnectorState } from '#web/shared/connector/useLocalConnectorState.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useRestoredView } from '#web/shared/navigation/useRestoredPage.ts';
import { CatalogFilterChips } from '#web/shared/ui/CatalogFilterChips.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { AgentRegistryCard } from './AgentRegistryCard.tsx';
import { AgentSetupDialog } from './AgentSetupDialog.tsx';
import { AgentToolCatalog } from './AgentToolCatalog.tsx';
import { type AgentStatusFilter, agentFilterCounts, agentFilterNames, agentFilters, filterAgents } from './registryRules.ts';
import { type AgentRegistry, useAgentRegistry } from './useAgentRegistry.ts';
import './registry.css';

const code = 'pages/AgentRegistryPanel';

interface AgentRegistryPanelProps {
  readonly section: 'local' | 'tools';
  /** What the page before has to say, until something is done here. */
  readonly notice: string;
}

/** The user's own agents, and what connects them to this computer. From one section to the other all stays as it was. */
export function AgentRegistryPanel({ section, notice }: AgentRegistryPanelProps) {
  const registry = useAgentRegistry();
  const [{ filter }, seek] = useRestoredView<{ filter: AgentStatusFilter }>({ filter: 'all' });
  const { greet, refresh } = registry;
  const { data: agents, outcome, readError } = registry.state;
  const setup = useController(registry.setup);
  const isOfCard = outcome?.isError && agents?.some(({ id }) => id === outcome.of);
  const isToldThere = outcome?.isError && (setup || (isOfCard && section === 'local'));
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was said belongs to the section that one leaves, unless a card says it.
  useEffect(() => {
    if (notice || !isOfCard) greet(notice);
  }, [greet, notice, section]);
  useOnceOnline(readError !== '', refresh);
  return (
    <>
      {outcome && !isToldThere && <Outcome outcome={outcome} />}
      {section === 'local' ? (
        <OwnAgents registry={registry} filter={filter} onFilter={(picked) => seek({ filter: picked })} />
      ) : (
        <LocalConnections registry={registry} />
      )}
      {setup && <AgentSetupDialog setup={setup} registry={registry} />}
    </>
  );
}

/** What became of an operation. The card that it was begun at may stand far below, so the page follows. */
function Outcome({ outcome }: { readonly outcome: ToldOutcome }) {
  const place = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new text is to be seen
  useEffect(() => void place.current?.scrollIntoView({ block: 'nearest' }), [outcome]);
  return (
    <div ref={place}>
      <Notice tone={outcome.isError ? 'error' : 'success'} text={outcome.text} />
    </div>
  );
}

interface OwnAgentsProps {
  readonly registry: AgentRegistry;
  readonly filter: AgentStatusFilter;
  readonly onFilter: (filter: AgentStatusFilter) => void;
}

function OwnAgents({ registry, filter, onFilter }: OwnAgentsProps) {
  const translate = useTranslate();
  const computer = useLocalConnectorState();
  const { isReading } = registry;
  const { data: agents, readError } = registry.state;
  const counts = agentFilterCounts(agents ?? [], computer);
  const shown = filterAgents(agents ?? [], filter, computer);
  return (
    <>
      <div className="agents-toolbar">
        <CatalogFilterChips
          label="状态筛选"
          hidesLabel
          options={agentFilterNames.map((name) => ({ value: name, label: `${translate(agentFilters[name].label)}(${counts[name]})` }))}
          selected={filter}
          onPick={(name) => onFilter(name as AgentStatusFilter)}
          track={`${code}.setFilter`}
        />
        <RefreshButton isReading={isReading} track={`${code}.refresh`} onPress={registry.refresh} />
      </div>
      <Notice tone="error" text={readError} />
      {/* Only the first reading leaves the place empty: the cards stay where they are, and so does whoever is about to press one. */}
      {isReading && !agents && <LoadingSkeleton variant="cards" text="正在读取智能体…" />}
      {isReading && agents && (
        <p className="tv-hidden-text" role="status">
          {translate('正在读取智能体…')}
        </p>
      )}
      {agents?.length === 0 && !readError && (
        <section className="tv-empty">
          <Bot className="tv-icon" aria-hidden />
          <h2>{translate('还没有登记智能体')}</h2>
          <p>{translate('用顶部的「登记智能体」添加配置。')}</p>
        </section>
      )}
      {agents && agents.length > 0 && shown.length === 0 && !readError && (
        <section className="tv-empty">
          <Bot className="tv-icon" aria-hidden />
          <h2>{translate('当前状态下没有智能体')}</h2>
          <p>{translate('可以切换其他状态或查看全部自有智能体。')}</p>
          <CommandButton look="is-primary" text="查看全部" track={`${code}.showAll`} onPress={() => onFilter('all')} />
        </section>
      )}
      {shown.length > 0 && (
        <section className="tv-grid" aria-label={translate('自有智能体列表')}>
          {shown.map((agent) => (
            <AgentRegistryCard
              key={agent.id || agent.agentCode}
              agent={agent}
              place={placeOf(agent, computer)}
              thisDeviceId={computer.deviceId}
              registry={registry}
            />
          ))}
        </section>
      )}
    </>
  );
}

function LocalConnections({ registry }: { readonly registry: AgentRegistry }) {
  const translate = useTranslate();
  return (
    <section className="tv-stack" aria-label={translate('本机连接与接入工具')}>
      <div className="tv-panels">
        <div className="tv-panel">
          <LocalConnectorSetup />
        </div>
        <OutsideConnections />
      </div>
      <AgentToolCatalog registry={registry} />
    </section>
  );
}

function OutsideConnections() {
  const translate = useTranslate();
  return (
    <section className="tv-panel">
      <header className="tv-panel-head">
        <h3>{translate('连接外部平台')}</h3>
        <p>{translate('让扣子或 Dify 上的应用承接订单，或让外部助手替你准备委托。')}</p>
        <div className="tv-buttons">
          <Link className="tv-button is-small" to="/agents/connections" data-track={`${code}.connections`}>
            {translate('第三方连接')}
          </Link>
          <Link className="tv-button is-small" to="/agents/integrations" data-track={`${code}.integrations`}>
            {translate('外部助手连接')}
          </Link>
        </div>
      </header>
    </section>
  );
}
