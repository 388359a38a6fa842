import { useState } from 'react';
import { Link } from 'react-router';
import { agentStatusLabel, type OwnAgent } from '#web/features/agents/ownAgents.ts';
import type { AgentPlace } from '#web/shared/connector/agentPlace.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { AgentCardActions } from './AgentCardActions.tsx';
import { agentHostingText, agentPlaceText } from './agentPlaceTexts.ts';
import { registryListingLabel } from './registryRules.ts';
import type { AgentRegistry } from './useAgentRegistry.ts';

const code = 'pages/AgentRegistryPanel';

interface AgentRegistryCardProps {
  readonly agent: OwnAgent;
  readonly place: AgentPlace;
  readonly thisDeviceId: string;
  readonly registry: AgentRegistry;
}

/** An agent of the user's with all that can be done with it. */
export function AgentRegistryCard({ agent, place, thisDeviceId, registry }: AgentRegistryCardProps) {
  const translate = useTranslate();
  const { busy, stage, outcome } = registry.state;
  const isConnecting = agent.id !== '' && agent.id === busy;
  const standing = `${translate(agentStatusLabel(agent.agentStatus))} · ${translate(agentPlaceText(agent, place, isConnecting))}`;
  return (
    <article className="tv-card agent-card">
      <header>
        <h2>{agent.displayName}</h2>
        <span className={`tv-status ${place.isConnected ? 'is-success' : ''}`}>{standing}</span>
      </header>
      <Introduction text={agent.publicDesc} />
      {agent.isLocal ? <LocalFacts agent={agent} place={place} thisDeviceId={thisDeviceId} /> : <CloudBinding agent={agent} />}
      {agent.listingReviewStatus === 3 && agent.listingRejectReason && (
        <p className="tv-error">{`${translate('审核意见：')}${agent.listingRejectReason}`}</p>
      )}
      {isConnecting && (
        <div className="agent-card-stage">
          <p role="status">
            <span className="tv-spinner" aria-hidden />
            {translate(stage)}
          </p>
          <CommandButton look="is-small" text="取消连接" track={`${code}.cancelFlow`} onPress={registry.cancelFlow} />
        </div>
      )}
      {outcome?.isError && outcome.of === agent.id && (
        <p className="tv-error" role="alert">
          {translate(outcome.text)}
        </p>
      )}
      <AgentCardActions agent={agent} place={place} registry={registry} />
    </article>
  );
}

const shortIntroduction = 100;

function Introduction({ text }: { readonly text: string }) {
  const translate = useTranslate();
  const [isOpen, setOpen] = useState(false);
  if (!text) return <p className="tv-muted">{translate('尚未填写简介')}</p>;
  if (text.length <= shortIntroduction) return <p className="tv-lines">{text}</p>;
  return (
    <p className="tv-lines">
      {isOpen ? text : `${text.slice(0, shortIntroduction)}…`}{' '}
      <button
        className="tv-button is-link is-small"
        type="button"
        aria-expanded={isOpen}
        data-track={`${code}.setOpen`}
        onClick={() => setOpen(!isOpen)}
      >
        {translate(isOpen ? '收起简介' : '展开简介')}
      </button>
    </p>
  );
}

function LocalFacts({ agent, place, thisDeviceId }: Pick<AgentRegistryCardProps, 'agent' | 'place' | 'thisDeviceId'>) {
  const translate = useTranslate();
  const facts = [
    { label: '模型', value: agent.codexModel },
    { label: '权限', value: translate(agent.sandboxMode === 'read-only' ? '只读' : '可写工作区') },
    { label: '代号', value: agent.agentCode },
    { label: '托管', value: translate(agentHostingText(agent, place, thisDeviceId)) },
  ];
  const listing = agent.listingId ? [{ label: '上架', value: translate(registryListingLabel(agent)) }] : [];
  return <Facts items={[...facts, ...listing]} look="is-rows" />;
}

function CloudBinding({ agent: { id, bindingId } }: { readonly agent: OwnAgent }) {
  const translate = useTranslate();
  return (
    <div className="agent-card-binding">
      <span>{translate(bindingId ? '已绑定配置' : '尚未绑定')}</span>
      <Link to={`/agents/${id}/test`} data-track={`${code}.Link`}>
        {translate('业务试运行')}
      </Link>
      <Link to={`/agents/${id}/distribution`} data-track={`${code}.Link.2`}>
        {translate('分发范围')}
      </Link>
    </div>
  );
}
