import { type Core, type Endpoints, once } from '#local-service/core/family.ts';
import { im } from './im/im.ts';

/** The cloud FDE's reception: the conversation in which a customer says what is to be done. */
export function fde({ family }: Core) {
  const { conversations } = family(im).chat;

  const endpoints: Endpoints = {
    'POST fde/reception/open': once('requestId', ({ user }) => {
      const open = conversations.viewsOf(user.id).find(({ conversation }) => conversation.customerId === user.id)?.conversation;
      const conversation =
        open ?? conversations.open({ bridgeType: 'service', title: '云 FDE', customerId: user.id }, [[user.id, 'member']]);
      return { conversationId: conversation.id };
    }),
  };
  return { endpoints };
}
