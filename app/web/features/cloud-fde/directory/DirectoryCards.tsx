import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { caseStateOf } from '#web/features/cloud-fde/caseStates.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import type { FdeClient, FdeProject, FdeProvider } from './directoryApi.ts';
import './directory.css';

const track = 'features/cloud-fde/DirectoryCards';

interface ProviderCardProps {
  readonly provider: FdeProvider;
  /** For providers whom the user has not chosen yet. */
  readonly choice?: {
    readonly isOpening: boolean;
    readonly isLocked: boolean;
    readonly onChoose: () => void;
  };
}

export function ProviderCard({ provider, choice }: ProviderCardProps) {
  const { headline, introduction, serviceScope, tags, projectCount, isDemo, conversationId } = provider;
  return (
    <article className="tv-card fde-person">
      <PersonHead person={provider} line={headline} tag={choice ? '认证有效' : ''} />
      <div className="tv-stack">
        {tags.length > 0 && (
          <ul className="tv-buttons">
            {tags.map((tag) => (
              <li key={tag} className="tv-tag">
                {tag}
              </li>
            ))}
          </ul>
        )}
        {introduction && <p>{introduction}</p>}
        {serviceScope && <Facts items={[{ label: '服务方向', value: serviceScope, isWide: true }]} />}
        {!choice && <small className="tv-muted">{`${projectCount} 个关联项目`}</small>}
      </div>
      <footer>
        <small className="tv-muted">{isDemo ? '预设演示内容' : '先沟通目标，再确认服务方案'}</small>
        {choice ? (
          <CommandButton
            look="is-primary"
            text={isDemo ? '查看演示会话' : '选择并沟通'}
            busyText="正在打开…"
            subject={provider.name}
            isBusy={choice.isOpening}
            disabled={choice.isLocked}
            track={`${track}.choose`}
            onPress={choice.onChoose}
          />
        ) : (
          <ConversationLink to={conversationId} subject={provider.name}>
            继续沟通
          </ConversationLink>
        )}
      </footer>
    </article>
  );
}

export const ClientCard = ({ client }: { readonly client: FdeClient }) => (
  <article className="tv-card fde-person">
    <PersonHead person={client} line="由我持续跟进的客户" />
    <p>在原会话了解客户目标、补充资料并跟进项目。</p>
    <footer>
      <small className="tv-muted">{`${client.projectCount} 个关联项目`}</small>
      <ConversationLink to={client.conversationId} subject={client.name}>
        进入客户会话
      </ConversationLink>
    </footer>
  </article>
);

export function ProjectCard({ project }: { readonly project: FdeProject }) {
  const { title, state, deliverables, description, isProvider, providerName, isDemo, conversationId } = project;
  const { inTalk, tone } = caseStateOf(state);
  return (
    <article className="tv-card fde-person">
      <header>
        <h2>{title}</h2>
        <span className={`tv-tag ${tone}`}>{inTalk}</span>
      </header>
      <div className="tv-stack">
        <p className="tv-lines">{deliverables || description}</p>
        <Facts
          look="is-rows"
          items={[
            { label: '项目', value: '私有草稿' },
            { label: '我的角色', value: isProvider ? '我负责跟进' : '我委托的项目' },
            { label: '云 FDE', value: providerName || '待确认' },
          ]}
        />
      </div>
      <footer>
        <small className="tv-muted">{isDemo && '演示内容'}</small>
        <ConversationLink to={conversationId} subject={title}>
          进入项目会话
        </ConversationLink>
      </footer>
    </article>
  );
}

interface PersonHeadProps {
  readonly person: FdeClient;
  readonly line: string;
  readonly tag?: string;
}

const PersonHead = ({ person: { name, avatarUrl, isDemo }, line, tag = '' }: PersonHeadProps) => (
  <header>
    <UserAvatar src={avatarUrl} name={name || '云'} />
    <div>
      <h2>{name}</h2>
      <small className="tv-muted">{line}</small>
    </div>
    {(isDemo || tag) && <span className={`tv-tag ${isDemo ? '' : 'is-success'}`}>{isDemo ? '演示' : tag}</span>}
  </header>
);

interface ConversationLinkProps {
  readonly to: string;
  /** Whose or what it is, for who hears the link without its card. */
  readonly subject: string;
  readonly children: ReactNode;
}

const ConversationLink = ({ to, subject, children }: ConversationLinkProps) => (
  <Link className="tv-button" to={conversationPath(to)} data-track={`${track}.Link`}>
    {children}
    <span className="tv-hidden-text">{`：${subject}`}</span>
  </Link>
);
