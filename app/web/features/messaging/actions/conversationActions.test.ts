import { expect, onTestFinished, test, vi } from 'vitest';
import { createChats } from '#web/features/messaging/chat/chatController.ts';
import { toMessageSyncPage } from '#web/features/messaging/chatMessages.ts';
import { toPushPreference } from '#web/features/messaging/imRecords.ts';
import { createInboxController } from '#web/features/messaging/list/inboxController.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { tryLookAlikes } from '#web/testLookAlikes.ts';
import { json, serve } from '#web/testService.ts';
import { type DetailPanelActions, detailActions, type MessageBubbleActions, messageActions } from './conversationActions.ts';

const conversation = { id: 5, title: '原型小组', type: 'group' };
const message = { messageId: 1, seq: 1, senderUserId: 7, content: '早上好' };
const members = [{ userId: 7, role: 'owner' }, { userId: 20 }];

/** Opens the conversation, does this, and gives whether its user is told that it is done. */
async function isDoneAfter(act: (actions: DetailPanelActions & MessageBubbleActions) => void): Promise<boolean> {
  const inbox = createInboxController('5');
  await inbox.refresh();
  const chat = createChats(inbox)('5');
  onTestFinished(chat?.open() ?? (() => undefined));
  await chat?.refresh();
  let ended: Promise<boolean> | undefined;
  const run = async (_key: string, action: () => Promise<unknown>) => {
    ended = action().then(
      () => true,
      () => false,
    );
  };
  const nothing = () => undefined;
  const tools = { chat, openDialog: nothing, reply: nothing, jump: nothing, invite: nothing, refreshBlockedUsers: nothing };
  act({ ...detailActions({ ...tools, runConversationAction: run }), ...messageActions({ ...tools, runMessageAction: run }) });
  await vi.waitFor(() => expect(ended).toBeDefined());
  return ended === undefined ? false : ended;
}

/** What a conversation holds besides what the action leaves there. */
const asItIs: Readonly<Record<string, unknown>> = {
  inbox: [conversation],
  sync: { list: [message] },
  5: { viewerUserId: 7, members },
};

const [shown] = toMessageSyncPage(asItIs.sync).messages;
if (!shown) throw new Error('There is no message.');

interface Tried {
  readonly act: Parameters<typeof isDoneAfter>[0];
  /** Where it is seen, and how. */
  readonly at: readonly [end: string, answer: (there: object) => unknown];
  readonly made: object;
  readonly others?: readonly object[];
}

const usualPush = toPushPreference({});

test.each<[string, Tried]>([
  [
    'a saved message',
    {
      act: ({ onSave }) => onSave(shown, false),
      at: ['saved-messages', (saved) => [saved]],
      made: { messageId: 1 },
      others: [{ messageId: 1, later: true }],
    },
  ],
  [
    'an announcement',
    {
      act: ({ onPin }) => onPin(shown, true),
      at: ['message-pins', (pin) => [{ pinId: 9, ...pin }]],
      made: { messageId: 1, announcement: true },
      others: [{ messageId: 1 }],
    },
  ],
  [
    'a reaction',
    {
      act: ({ onReaction }) => onReaction(shown, 'like'),
      at: ['sync', (change) => ({ list: [{ ...message, ...change }] })],
      made: { viewerReactionCode: 'like' },
    },
  ],
  ['a blocked member', { act: ({ onBlockPeer }) => onBlockPeer(), at: ['blocks', (person) => [person]], made: { userId: 20 } }],
  [
    'the new owner',
    {
      act: ({ onTransferOwner }) => onTransferOwner('20', '陈屿'),
      at: ['5', (owner) => ({ viewerUserId: 7, members: [{ userId: 7 }, owner] })],
      made: { userId: 20, role: 'owner' },
      others: [{ userId: 20 }],
    },
  ],
  [
    'a quiet conversation',
    {
      act: ({ onSavePushPreference }) =>
        onSavePushPreference({ before: usualPush, typed: { ...usualPush, notifyLevel: 'none', previewPolicy: 'hidden' } }),
      at: ['push-preference', (preference) => preference],
      made: { notifyLevel: 'none', previewPolicy: 'hidden' },
    },
  ],
])('%s proves what had no answer, and nothing like it does', (_name, { act, at: [place, answer], made, others }) => {
  vi.spyOn(businessDialog, 'confirm').mockResolvedValue(true);
  return tryLookAlikes({
    made,
    others,
    isSingle: true,
    answer(there, { path }) {
      const end = path.split('/').at(-1) ?? '';
      return there && end === place ? answer(there) : asItIs[end];
    },
    write: () => isDoneAfter(act),
  });
});

test('a conversation that cannot be read is not taken for one that was cleared', async () => {
  vi.spyOn(businessDialog, 'confirm').mockResolvedValue(true);
  serve(({ path }) => {
    if (path.endsWith('/inbox')) return json({ code: 0, data: [conversation] });
    throw new TypeError('Failed to fetch');
  });
  expect(await isDoneAfter(({ onClear }) => onClear())).toBe(false);
});
