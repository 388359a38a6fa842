import { imApi } from '#web/features/messaging/imApi.ts';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { toBusinessId } from '#web/shared/api/businessId.ts';
import { sendOnce } from '#web/shared/commands/sendOnce.ts';
import { goTo } from '#web/shared/navigation/sections.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { readId } from './contactRecords.ts';

const attempts = new Map<string, Promise<void>>();

/**
 * Takes the user to the conversation with a task's publisher and puts the task's card into it;
 * whoever is no friend yet is led to become one. Fails with the text to show.
 */
export async function contactTaskPublisher(publisherId: BusinessId, taskId?: BusinessId): Promise<void> {
  const publisher = toBusinessId(publisherId);
  const task = taskId ? toBusinessId(taskId) : '';
  const actor = currentUserId();
  if (actor === publisher) throw new Error('这是你自己发布的任务');

  const key = `${actor}:${publisher}:${task}`;
  const running = attempts.get(key);
  if (running) return running;
  const attempt = contact(publisher, task).finally(() => attempts.delete(key));
  attempts.set(key, attempt);
  return attempt;
}

async function contact(publisher: BusinessId, task: BusinessId | ''): Promise<void> {
  // Whoever has gone elsewhere meanwhile is not called back.
  const isCurrent = staysHere();
  const friends = await imApi.getFriends();
  if (!isCurrent()) return;
  if (!friends.some(({ id }) => toBusinessId(id) === publisher)) {
    goTo(`/friends/add?userId=${publisher}${task && `&taskId=${task}`}`);
    return;
  }

  const conversation = recordOrEmpty(await imApi.openFriendConversation(publisher));
  if (!isCurrent()) return;
  const conversationId = readId(conversation, 'convId', 'conversationId', 'id');
  if (task) {
    const card = { cardType: 'task', entityId: task };
    await sendOnce([conversationId, card], (clientMessageId) => imApi.sendBusinessCard(conversationId, { ...card, clientMessageId }));
    if (!isCurrent()) return;
  }
  goTo(`/messages?conversation=${conversationId}`);
}

function staysHere(): () => boolean {
  const place = () => `${currentUserId()} ${location.pathname}${location.search}`;
  const start = place();
  return () => place() === start;
}
