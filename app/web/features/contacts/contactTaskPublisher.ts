import { imApi } from '#web/features/messaging/imApi.ts';
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createRequestKeys } from '#web/shared/commands/requestKeys.ts';
import { goTo } from '#web/shared/navigation/sections.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { readId, toBusinessId } from './contactRecords.ts';

const attempts = new Map<string, Promise<void>>();
/** A card keeps its id until the service has it, so that it is posted once however often one tries. */
const cardIds = createRequestKeys();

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
  const attempt = contact(publisher, task, key).finally(() => attempts.delete(key));
  attempts.set(key, attempt);
  return attempt;
}

async function contact(publisher: BusinessId, task: BusinessId | '', key: string): Promise<void> {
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
    await imApi.sendBusinessCard(conversationId, { cardType: 'task', entityId: task, clientMessageId: cardIds.keyFor(task, key) });
    cardIds.drop(key);
    if (!isCurrent()) return;
  }
  goTo(`/messages?conversation=${conversationId}`);
}

function staysHere(): () => boolean {
  const place = () => `${currentUserId()} ${location.pathname}${location.search}`;
  const start = place();
  return () => place() === start;
}
