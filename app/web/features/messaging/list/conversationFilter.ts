import type { ConversationSummary } from '#web/features/messaging/conversations.ts';

/** The views of the conversation list. Archived conversations stand there only while something in them is unread, but a search finds them. */
export const conversationFilters = [
  { key: 'all', label: '全部', matches: () => true },
  { key: 'unread', label: '未读', matches: ({ unreadCount }: ConversationSummary) => unreadCount > 0 },
  { key: 'group', label: '群组', matches: ({ kind }: ConversationSummary) => kind === 'group' },
  { key: 'system', label: '系统', matches: ({ kind }: ConversationSummary) => kind === 'system' },
] as const;

export type ConversationFilter = (typeof conversationFilters)[number]['key'];

/** The conversations that a view shows for a search, the pinned ones first. */
export function listConversations(
  conversations: readonly ConversationSummary[],
  filter: ConversationFilter,
  search = '',
): readonly ConversationSummary[] {
  const keyword = search.trim().toLowerCase();
  const matches = conversationFilters.find(({ key }) => key === filter)?.matches ?? (() => true);
  const isShown = ({ archived, unreadCount }: ConversationSummary) => keyword !== '' || !archived || unreadCount > 0;
  const listed = conversations.filter((row) => isShown(row) && matches(row) && searchText(row).includes(keyword));
  const pinned = listed.filter((row) => row.pinned).sort((one, other) => other.pinnedOrder - one.pinnedOrder);
  return [...pinned, ...listed.filter((row) => !row.pinned)];
}

const searchText = ({ title, summary, cloudFde }: ConversationSummary) =>
  `${title} ${summary} ${cloudFde ? '云 FDE 云FDE' : ''}`.toLowerCase();
