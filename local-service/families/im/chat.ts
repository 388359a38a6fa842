import type { Call, Core } from '#local-service/core/family.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { files } from '#local-service/families/files.ts';
import { createConversations } from './conversations.ts';
import { createPeople } from './people.ts';
import { canSee, type View } from './records.ts';
import { type Right, rightsOf } from './rights.ts';
import { createRows } from './rows.ts';

export type Chat = ReturnType<typeof createChat>;

/** What all endpoints of the messenger work with. */
export function createChat(core: Core) {
  const people = createPeople(core);
  const conversations = createConversations(core, people);

  /** To everybody but its members a conversation does not exist. */
  const viewOf = (userId: bigint, id: bigint | string): View =>
    foundIn(conversations.viewsOf(userId), ({ conversation }) => String(conversation.id) === String(id), '会话不存在，或你已不在其中');
  const enter = ({ user, path }: Call) => viewOf(user.id, path.text('id'));

  return {
    ...core,
    files: core.family(files),
    people,
    conversations,
    rows: createRows(core.users),
    viewOf,
    /** The conversation that the path names. */
    enter,

    /** The same for a member who may do this there. */
    enterTo(right: Right, call: Call): View {
      const view = enter(call);
      if (view.conversation.readOnly) refuse(403, '当前会话为只读状态');
      return rightsOf(view)[right] ? view : refuse(403, '你没有进行此操作的权限');
    },

    messageIn: ({ conversation, member }: View, id: bigint) =>
      foundIn(conversation.messages, (message) => message.id === id && !message.recalled && canSee(message, member), '消息不存在或已撤回'),
  };
}
