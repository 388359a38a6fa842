/** One line of a talk with a publish assistant. */
export interface ConversationMessage {
  readonly id: string;
  readonly role: 'user' | 'assistant';
  readonly content: string;
  /** What stood on the screen and was answered there is not read out once more. */
  readonly isHeard?: boolean;
}

const roles: readonly unknown[] = ['user', 'assistant'];

/**
 * A talk that may come from storage or from the service, before it is shown. With an id missing or used twice the lines
 * would take each other's place on the screen.
 */
export function checkMessagesSnapshot(messages: readonly ConversationMessage[]): readonly ConversationMessage[] {
  const ids = new Set(messages.map(({ id }) => id));
  if (ids.size < messages.length || ids.has('') || messages.some(({ id }) => typeof id !== 'string'))
    throw new Error('对话消息编号重复或缺失，请重新读取。');
  if (messages.some(({ role, content }) => !roles.includes(role) || typeof content !== 'string'))
    throw new Error('对话消息内容无效，请重新读取。');
  return messages;
}
