import { type Call, type Endpoints, once } from '#local-service/core/family.ts';
import type { Fields } from '#local-service/core/fields.ts';
import { perUser } from '#local-service/core/users.ts';
import type { Chat } from './chat.ts';
import { lastSeq } from './records.ts';

const defaultPush = { notifyLevel: 'all', previewPolicy: 'sender_only', mentionQuietPolicy: 'respect' };

/** What members decide for themselves: where a conversation stands, what it may disturb, and what AI may do with it. */
export function settings({ clock, conversations, enter }: Chat): Endpoints {
  const pushOf = perUser(() => new Map<bigint | null, typeof defaultPush>());
  const consentsOf = perUser((userId) => {
    const talk = conversations.viewsOf(userId).find(({ conversation }) => !conversation.readOnly);
    return talk ? seededConsents(talk.conversation.id) : [];
  });

  function pushIn(userId: bigint, fields: Fields) {
    const conversationId = fields.id('conversationId', null);
    const push = pushOf(userId).get(conversationId) ?? { ...defaultPush };
    pushOf(userId).set(conversationId, push);
    return push;
  }
  const isEnabled = ({ body }: Call) => body.flag('enabled');

  return {
    'POST im/conversation/:id/pin': (call) => {
      enter(call).member.pinnedAt = isEnabled(call) ? clock.now() : 0;
    },
    'POST im/conversation/:id/mute': (call) => {
      enter(call).member.muted = isEnabled(call);
    },
    'POST im/conversation/:id/archive': (call) => {
      enter(call).member.archived = isEnabled(call);
    },
    'POST im/conversation/:id/clear': once('requestKey', (call) => {
      const { conversation, member } = enter(call);
      member.clearedSeq = lastSeq(conversation);
    }),

    'GET im/push-preference': ({ user, query }) => ({ conversationId: query.id('conversationId', null), ...pushIn(user.id, query) }),
    'POST im/push-preference': ({ user, body }) => body.writeTo(pushIn(user.id, body)),

    'GET im/consent': ({ user }) => ({ purposes: consentsOf(user.id) }),
    'POST im/consent/revoke': ({ user, body }) => {
      const [purposeCode, conversationId] = [body.text('purposeCode'), body.id('conversationId', undefined)];
      for (const consent of consentsOf(user.id)) {
        if (consent.purposeCode !== purposeCode || consent.conversationId !== conversationId) continue;
        Object.assign(consent, { granted: false, requiresReconsent: false });
      }
    },
  };
}

const seededConsents = (conversationId: bigint) => [
  { purposeCode: 'work_assistant', label: '工作助手整理待办', scopeType: 'user', granted: true, requiresReconsent: false },
  { purposeCode: 'summary', label: '会话内容摘要', scopeType: 'conversation', conversationId, granted: true, requiresReconsent: false },
  { purposeCode: 'translation', label: '会话即时翻译', scopeType: 'user', granted: false, requiresReconsent: true },
];
