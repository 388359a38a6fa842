import { imApi } from '#web/features/messaging/imApi.ts';
import { liveCatalog } from '#web/live/catalog/liveCatalog.ts';
import type { TaskCatalogCard } from '#web/live/catalog/taskCard.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { toBusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { unlessDone } from '#web/shared/commands/confirmWrite.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { createOperations, createWrites } from '#web/shared/commands/runOperation.ts';
import { sendOnce } from '#web/shared/commands/sendOnce.ts';
import { contactsApi } from './contactsApi.ts';
import { contactTaskPublisher } from './contactTaskPublisher.ts';

export interface PublisherContactState {
  readonly isFriend: boolean;
  readonly task: TaskCatalogCard | undefined;
  readonly requestSent: boolean;
  readonly loading: boolean;
  readonly submitting: boolean;
  readonly error: string;
}

/** The way to a conversation with the publisher of a task, whose friend the user has to be. */
export function createPublisherContact(publisherId: string, taskId: string) {
  const frame = createControllerFrame<PublisherContactState>({
    initial: { isFriend: false, task: undefined, requestSent: false, loading: true, submitting: false, error: '' },
  });
  const { getState, subscribe, set, run } = frame;

  const setError = (error: string) => set({ error });
  const reading = createOperations(run, { setRunning: (loading) => set({ loading }), setError });
  const submitting = createWrites(frame, { setRunning: (isSubmitting) => set({ submitting: isSubmitting }), setError });

  async function readFriendship(): Promise<boolean> {
    const publisher = toBusinessId(publisherId);
    const friends = await imApi.getFriends();
    return friends.some(({ id }) => id === publisher);
  }

  const hasAsked = async () => (await contactsApi.profile(publisherId)).relation === 'outgoing_pending';

  return {
    getState,
    subscribe,

    load: () =>
      reading(async (_signal, alive) => {
        const isFriend = await readFriendship();
        const requestSent = getState().requestSent || (!isFriend && (await hasAsked().catch(() => false)));
        // A task that is gone must not hide that the publisher has accepted.
        if (alive()) set({ isFriend, requestSent });
        const task = taskId ? await readTask(taskId) : undefined;
        if (alive()) set({ task });
      }, '读取失败'),

    /** Asks the publisher to be a friend, or opens the conversation once they are. */
    submit: (message: string) =>
      submitting(async (_signal, alive) => {
        const isFriend = await readFriendship();
        if (!alive()) return '';
        set({ isFriend });
        if (isFriend) {
          await contactTaskPublisher(publisherId, taskId || undefined);
          return '';
        }
        const request = { friendUserId: publisherId, message };
        await unlessDone(
          sendOnce(request, (requestId) => contactsApi.sendFriendRequest(request, { requestId })),
          hasAsked,
        );
        if (alive()) set({ requestSent: true });
        return '好友申请已发送';
      }, '操作失败'),
  };
}

const readTask = async (taskId: BusinessId) =>
  liveCatalog.task(await httpClient.get(`/app-api/vizid/app/pool/task/${toBusinessId(taskId)}/task-detail`));
