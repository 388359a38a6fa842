import { ArrowRight, Check, Circle, Laptop } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link, useLocation } from 'react-router';
import { ownAgentsPath } from '#web/features/agents/ownAgents.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { keepInView } from '#web/shared/ui/CatalogTabs.tsx';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { StepList, stepsUntil } from '#web/shared/ui/StepList.tsx';
import { agentSetupGuides, type SetupGuideKind } from './setupGuides.ts';
import './integrationPresentation.css';

const code = 'features/agent-integration/IntegrationPresentation';

/** What stands beside a form of an agent: what is to be done, in three steps. */
export function AgentSetupGuide({ kind = 'register' }: { readonly kind?: SetupGuideKind }) {
  const translate = useTranslate();
  const { title, introduction, steps } = agentSetupGuides[kind];
  return (
    <aside className="tv-panels tv-side" aria-label={translate('操作指引')}>
      <div className="tv-panel">
        <header className="tv-panel-head">
          <small>{translate('操作指引')}</small>
          <h3>{translate(title)}</h3>
        </header>
        <p className="tv-muted">{translate(introduction)}</p>
        <ol className="setup-guide">
          {steps.map(([name, text]) => (
            <li key={name}>
              <strong>{translate(name)}</strong>
              <span>{translate(text)}</span>
            </li>
          ))}
        </ol>
        <Link className="tv-button is-link" to={ownAgentsPath} data-track={`${code}.Link`}>
          {translate('我的智能体')}
          <ArrowRight className="tv-icon is-small" aria-hidden />
        </Link>
      </div>
    </aside>
  );
}

const setupSteps = ['登记智能体', '绑定服务', '业务试运行', '完善上架'].map((label) => ({ key: label, label }));

export const AgentSetupSteps = ({ current = 0 }: { readonly current?: 0 | 1 | 2 | 3 }) => (
  <div className="tv-panels">
    <div className="tv-panel">
      <StepList label="服务接入步骤" steps={stepsUntil(setupSteps, current)} />
    </div>
  </div>
);

const outsideSources = [
  { code: 'coze', name: '扣子', text: '已发布的 Bot 或工作流' },
  { code: 'dify', name: 'Dify', text: '已有的应用或工作流' },
];

interface SourcePickerProps {
  readonly provider: string;
  readonly onChange: (provider: string) => void;
}

/** Where a new agent runs. On one's own computer it is registered elsewhere. */
export function AgentSourcePicker({ provider, onChange }: SourcePickerProps) {
  const translate = useTranslate();
  return (
    <fieldset className="tv-field">
      <legend className="tv-label">{translate('选择运行来源')}</legend>
      <div className="source-picker">
        <Link className="tv-card source-option" to="/agents/register" data-track={`${code}.Link.2`}>
          <Laptop className="tv-icon" aria-hidden />
          <SourceText name={translate('本地智能体')} text={translate('连接自己的电脑')} />
        </Link>
        {outsideSources.map((source) => {
          const isChosen = source.code === provider;
          const Mark = isChosen ? Check : Circle;
          return (
            <button
              key={source.code}
              className="tv-card source-option"
              type="button"
              aria-pressed={isChosen}
              data-track={`${code}.onChange`}
              onClick={() => onChange(source.code)}
            >
              <Mark className="tv-icon" aria-hidden />
              <SourceText name={translate(source.name)} text={translate(source.text)} />
            </button>
          );
        })}
      </div>
    </fieldset>
  );
}

const SourceText = ({ name, text }: { readonly name: string; readonly text: string }) => (
  <span>
    <strong>{name}</strong>
    <small>{text}</small>
  </span>
);

const places = {
  agents: { name: '我的智能体', to: ownAgentsPath },
  connections: { name: '第三方连接', to: '/agents/connections' },
  integrations: { name: '外部助手连接', to: '/agents/integrations' },
  orders: { name: '服务订单', to: '/agents/orders' },
} as const;

/** What surrounds a view, by its address. The first row whose end or part the path has counts. */
const frames: readonly (readonly [
  has: (path: string) => boolean,
  frame: { readonly place: keyof typeof places; readonly guide: SetupGuideKind; readonly step?: 0 | 1 | 2 },
])[] = [
  [(path) => path.endsWith('/cloud-register'), { place: 'agents', guide: 'register', step: 0 }],
  [(path) => path.includes('/connections'), { place: 'connections', guide: 'connection' }],
  [(path) => path.includes('/integrations'), { place: 'integrations', guide: 'authorization' }],
  [(path) => path.endsWith('/external-service'), { place: 'agents', guide: 'service', step: 1 }],
  [(path) => path.endsWith('/test'), { place: 'agents', guide: 'service', step: 2 }],
  [(path) => path.endsWith('/distribution'), { place: 'agents', guide: 'service' }],
];
const otherFrame = { place: 'orders', guide: 'service', step: undefined } as const;

export function IntegrationLayout({ children }: { readonly children: ReactNode }) {
  const translate = useTranslate();
  const { pathname } = useLocation();
  const { place, guide, step } = frames.find(([has]) => has(pathname))?.[1] ?? otherFrame;
  const isList = pathname === places.connections.to || pathname === places.integrations.to;
  const back = places[place === 'orders' ? 'agents' : place];
  return (
    <div className="tv-stack">
      <nav className="tv-pagehead" aria-label={translate('智能体连接导航')}>
        <div className="tv-tabs">
          {Object.entries(places).map(([key, { name, to }]) => (
            <Link
              key={key}
              ref={key === place ? keepInView : undefined}
              to={to}
              aria-current={key === place ? 'page' : undefined}
              data-track={`${code}.Link.3`}
            >
              {translate(name)}
            </Link>
          ))}
        </div>
      </nav>
      {!isList && <PageBack to={back.to} label={`返回${back.name}`} />}
      {step !== undefined && <AgentSetupSteps current={step} />}
      {isList ? (
        children
      ) : (
        <div className="tv-columns">
          <div className="tv-stack">{children}</div>
          <AgentSetupGuide kind={guide} />
        </div>
      )}
    </div>
  );
}
