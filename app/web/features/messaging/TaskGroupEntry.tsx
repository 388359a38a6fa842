import { MessagesSquare } from 'lucide-react';
import { Link } from 'react-router';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';
import { imApi } from './imApi.ts';

/** Leads to the group conversation of a task; nothing for whoever is not in it. */
export function TaskGroupEntry({ taskId }: { readonly taskId: BusinessId }) {
  const translate = useTranslate();
  const { data } = useLatestRead(() => imApi.getTaskConversation(taskId), [taskId], { fallback: '' });
  if (!data) return null;
  return (
    <Link
      className="tv-button is-quiet"
      to={conversationPath(data.conversationId)}
      aria-label={translate('进入任务群')}
      title={translate(data.readOnly ? '任务已结束，群聊仅可查看历史消息' : '和任务参与方在群里沟通进度')}
      data-track="features/messaging/TaskGroupEntry.Link"
    >
      <MessagesSquare className="tv-icon" aria-hidden />
      <span>{translate('进入任务群')}</span>
    </Link>
  );
}
