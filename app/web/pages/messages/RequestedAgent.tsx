import { useSearchParams } from 'react-router';
import { RemoveButton } from '#web/features/messaging/composer/ComposerBars.tsx';
import { composerOf } from '#web/features/messaging/composer/composerController.ts';
import { conversationKindLabel } from '#web/features/messaging/imLabels.ts';
import type { InboxState } from '#web/features/messaging/list/inboxController.ts';
import { agentConversationLabels } from '#web/features/messaging/runs/agentConversationLabels.ts';
import type { PrivateAgentRuns } from '#web/features/messaging/runs/usePrivateAgentRuns.ts';
import { formatConversationTime } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { without } from './useAddressRequests.ts';

interface RequestedAgentProps {
  readonly inbox: InboxState;
  readonly runs: PrivateAgentRuns;
  readonly onOpen: (conversationId: string) => void;
}

/** The address asks for an agent to be called, and the user has yet to say in which conversation. */
export function RequestedAgent({ inbox, runs, onOpen }: RequestedAgentProps) {
  const translate = useTranslate();
  const [query, setQuery] = useSearchParams();
  const agentId = query.get('agentId');
  if (!agentId) return null;
  const agent = runs.agents.find(({ id }) => id === agentId);

  const leave = () => setQuery(without('agentId'), { replace: true });

  function call(conversationId: string) {
    if (!agent) return;
    onOpen(conversationId);
    composerOf(conversationId).selectAgent(agent, runs.agentNames);
    leave();
  }

  const conversations = agentConversationLabels(inbox.conversations, {
    typeLabel: ({ cloudFde, kind }) => translate(cloudFde ? '云 FDE' : conversationKindLabel(kind)),
    timeLabel: formatConversationTime,
    archivedLabel: translate('已归档'),
  });
  return (
    <div className="messages-bar" role="status">
      <span>
        {agent?.displayName ?? translate('智能体')}
        {translate('：请选择调用所在的会话')}
      </span>
      <select
        className="tv-select"
        aria-label={translate('选择智能体调用会话')}
        value=""
        disabled={!agent}
        data-track="pages/MessagesPage.select"
        onChange={({ target }) => call(target.value)}
      >
        <option value="">{translate('选择会话')}</option>
        {conversations.map(({ id, label }) => (
          <option key={id} value={id}>
            {label}
          </option>
        ))}
      </select>
      {!inbox.loading && !inbox.error && conversations.length === 0 && <span>{translate('暂无可调用的会话，请先从联系人打开会话。')}</span>}
      {runs.agentsLoaded && !agent && <span>{translate('该智能体不可调用或不属于当前账号。')}</span>}
      <RemoveButton label="取消选择智能体调用会话" track="pages/MessagesPage.setRequestedAgentId" onClick={leave} />
    </div>
  );
}
