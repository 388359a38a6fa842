import { Plug } from 'lucide-react';
import { Link, useLocation } from 'react-router';
import { ownAgentsPath } from '#web/features/agents/ownAgents.ts';
import type { LatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { NotThere } from '#web/shared/ui/NotThere.tsx';
import { StatusLine } from '#web/shared/ui/StatusLine.tsx';
import { integrationStateOf } from './integrationLabels.ts';
import type { IntegrationActionState } from './useIntegrationAction.ts';

export function IntegrationStateTag({ value }: { readonly value: string }) {
  const translate = useTranslate();
  const { label, tone } = integrationStateOf(value);
  return (
    <span className={`tv-tag ${tone}`} data-state={value}>
      {translate(label)}
    </span>
  );
}

interface IntegrationStatusLineProps {
  readonly read?: LatestRead<unknown>;
  readonly action?: IntegrationActionState;
  /** What has to be mended before anything is sent. */
  readonly fault?: string;
  /** What the user still has to do, which may have scrolled out of sight. */
  readonly missing?: string | false;
}

/** What becomes of the reading and of the last write of a view that is no form. */
export function IntegrationNotices({ read, action }: { readonly read: LatestRead<unknown>; readonly action?: IntegrationActionState }) {
  const translate = useTranslate();
  return (
    <>
      {read.isReading && read.data === undefined && <LoadingSkeleton variant="rows" text="正在读取…" />}
      <Notice tone="error" text={translate(read.error || action?.error || '')}>
        {read.error && <ReadAgain onPress={read.refresh} />}
      </Notice>
      <Notice tone={action?.busy ? 'info' : 'success'} text={translate(action?.busy ? '正在处理，请稍候…' : (action?.notice ?? ''))} />
    </>
  );
}

/** The same beside the buttons of a form. What is read again by itself is not announced each time. */
export function IntegrationStatusLine({ read, action, fault = '', missing }: IntegrationStatusLineProps) {
  const isFirstRead = read?.isReading && read.data === undefined;
  const error = fault || read?.error || action?.error || '';
  const text = (isFirstRead && '正在读取…') || (action?.busy && '正在处理，请稍候…') || (!error && (action?.notice || missing)) || '';
  return (
    <StatusLine text={text} error={error}>
      {read?.error && <ReadAgain onPress={read.refresh} />}
    </StatusLine>
  );
}

/** In place of a form, where its connection or agent is not there or cannot be read: there would be nothing in it to change. */
export function NothingToChange({ read: { error, refresh } }: { readonly read: LatestRead<unknown> }) {
  const isAboutConnections = useLocation().pathname.includes('/connections');
  const [title, list, label] = isAboutConnections
    ? ['看不到这个连接', '/agents/connections', '查看第三方连接']
    : ['看不到这个智能体', ownAgentsPath, '查看我的智能体'];
  return (
    <NotThere title={title} detail={error} list={list} label={label} track="features/agent-integration/IntegrationPages.Link.16">
      <ReadAgain look="" onPress={refresh} />
    </NotThere>
  );
}

const ReadAgain = ({ look = 'is-small', onPress }: { readonly look?: string; readonly onPress: () => void }) => (
  <CommandButton look={look} text="重新读取" track="features/agent-integration/IntegrationPages.readAgain" onPress={onPress} />
);

export function IntegrationEmptyState({ text }: { readonly text: string }) {
  const translate = useTranslate();
  const isAboutConnections = useLocation().pathname.includes('/connections');
  const [label, to] = isAboutConnections ? ['添加第三方连接', '/agents/connections/new'] : ['创建外部授权', '/agents/integrations/new'];
  return (
    <section className="tv-empty">
      <Plug className="tv-icon" aria-hidden />
      <p>{translate(text)}</p>
      <Link className="tv-button is-primary" to={to} data-track="features/agent-integration/IntegrationPages.Link">
        {translate(label)}
      </Link>
    </section>
  );
}
