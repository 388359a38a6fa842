/** The address that opens a conversation in the messenger. */
export const conversationPath = (conversationId: string) => `/messages?conversationId=${encodeURIComponent(conversationId)}`;
