import { timeText } from '#local-service/core/clock.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { found, foundIn, refuse } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';
import { account } from './account/account.ts';
import { im } from './im/im.ts';
import type { ContactRequest } from './im/people.ts';

/** Friends, blocked users, requests, and finding people. */
export function contacts(core: Core) {
  const { users, inDemo, control } = core;
  const { people, conversations } = core.family(im).chat;
  const { settingsOf, notify } = core.family(account);

  const personOf = (userId: bigint) => found(users.get(userId), '用户不存在或已注销');

  const requestIn = ({ user, path }: Call, kind: ContactRequest['kind']) =>
    foundIn(people.requestsTo(user.id, kind), ({ id }) => id === path.id('id'), '申请不存在或已处理');
  function ask(kind: ContactRequest['kind'], fromId: bigint, toId: bigint, text: string) {
    const { nickname } = personOf(fromId).profile;
    if (kind === 'friend' && !people.blocksOf(toId).has(fromId)) {
      const noticeBody = `${nickname}想加你为好友，请到「联系人」的「新的朋友」里答复。`;
      notify(toId, { refBizType: 'im_friend_request', noticeTitle: '新的好友申请', noticeBody });
    }
    return people.request(kind, fromId, toId, text);
  }
  const reject = (request: ContactRequest) => {
    request.status = 'rejected';
  };

  function acceptFriend(request: ContactRequest) {
    request.status = 'accepted';
    people.befriend(request.fromId, request.toId);
    const conversation = conversations.openDirect(request.fromId, request.toId);
    conversations.tell(conversation, request.toId, '你们已成为好友，可以开始聊天了');
    return { friendStatus: 'accepted', conversationId: conversation.id };
  }

  /** Lets the stranger's words in. */
  function acceptMessage(request: ContactRequest) {
    request.status = 'accepted';
    const conversation = conversations.openDirect(request.fromId, request.toId);
    conversations.post(conversation, request.fromId, { content: request.text });
    return { status: 'accepted', conversationId: conversation.id };
  }

  /** Accepts the friend request that this user has from another. */
  function accept(userId: bigint, fromId: bigint) {
    const request = people.requestsTo(userId, 'friend').find((known) => known.fromId === fromId);
    if (request) acceptFriend(request);
  }

  const endpoints: Endpoints = {
    'GET im/friends': ({ user }) => ({
      friends: [...people.friendsOf(user.id)].map(([friendId, since]) => ({
        friendUserId: friendId,
        ...aboutPerson(personOf(friendId)),
        conversationId: conversations.direct(user.id, friendId)?.id,
        createTime: timeText(since),
      })),
      pendingRequests: people.requestsTo(user.id, 'friend').map(requestRow),
    }),
    'POST im/friend/:id/conversation': ({ user, path }) => {
      const friendId = path.id('id');
      const known = conversations.direct(user.id, friendId);
      if (!known && !people.friendsOf(user.id).has(friendId)) refuse(403, '对方还不是你的好友');
      return { conversationId: (known ?? conversations.openDirect(user.id, friendId)).id };
    },

    'POST im/friend/request': ({ user, body }) => {
      const { id: friendId } = personOf(body.id('friendUserId'));
      if (people.relation(user.id, friendId) !== 'none') refuse(409, '你们已是好友，或已有待处理的申请');
      const request = ask('friend', user.id, friendId, body.text('message', ''));
      // Whoever has a window open answers by hand.
      inDemo(8_000, () => void (control.openSockets(friendId) === 0 && accept(friendId, user.id)));
      return { requestId: request.id, friendStatus: request.status };
    },
    'POST im/friend/:id/accept': (call) => acceptFriend(requestIn(call, 'friend')),
    'POST im/friend/:id/reject': (call) => reject(requestIn(call, 'friend')),

    'GET im/stranger-message/requests': ({ user }) => ({ list: people.requestsTo(user.id, 'message').map(requestRow) }),
    'POST im/stranger-message/request/:id/accept': (call) => acceptMessage(requestIn(call, 'message')),
    'POST im/stranger-message/request/:id/reject': (call) => reject(requestIn(call, 'message')),
    'POST im/stranger-message/requests/reject-all': ({ user }) => {
      const requests = people.requestsTo(user.id, 'message');
      requests.forEach(reject);
      return { rejectedCount: requests.length };
    },

    'GET im/friend/blocks': ({ user }) => ({
      list: [...people.blocksOf(user.id)].map(([userId, since]) => ({
        userId,
        ...aboutPerson(personOf(userId)),
        createTime: timeText(since),
      })),
    }),
    'POST im/friend/block': ({ user, body }) => {
      const { id } = personOf(body.id('targetUserId'));
      if (id === user.id) refuse(400, '不能屏蔽自己');
      people.blocksOf(user.id).set(id, core.clock.now());
    },
    'POST im/friend/unblock': ({ user, body }) => void people.blocksOf(user.id).delete(body.id('targetUserId')),

    'GET user/search': ({ query }) => {
      const keyword = query.text('keyword').trim();
      const isMatch =
        query.text('type') === 'phone'
          ? ({ id, mobile }: User) => mobile === keyword && settingsOf(id).phoneDiscoverable
          : ({ profile }: User) => profile.nickname.includes(keyword);
      return { list: [...users.values()].filter(isMatch).map((person) => ({ userId: person.id, ...aboutPerson(person) })) };
    },
    'GET user/:id/profile-card': ({ user, path }) => {
      const person = personOf(path.id('id'));
      return { userId: person.id, ...aboutPerson(person), friendRelation: people.relation(user.id, person.id) };
    },
    'GET im/collaborators': ({ user }) => {
      const shared = conversations.viewsOf(user.id).filter(({ conversation }) => conversation.business?.type === 'task');
      const taskTitles = new Map(
        shared.flatMap(({ conversation }) => [...conversation.members.keys()].map((id) => [id, conversation.business?.title] as const)),
      );
      taskTitles.delete(user.id);
      return { list: [...taskTitles].map(([userId, taskTitle]) => ({ userId, taskTitle })) };
    },
  };

  function requestRow({ id, fromId, text, at, status }: ContactRequest) {
    const { nickname, avatarUrl } = personOf(fromId).profile;
    return { requestId: id, senderUserId: fromId, nickname, avatarUrl, requestMessage: text, status, createTime: timeText(at) };
  }

  return {
    endpoints,
    control: {
      accept,
      ask: (fromId: bigint, toId: bigint, text: string, kind: ContactRequest['kind'] = 'friend') => void ask(kind, fromId, toId, text),
    },
  };
}

const aboutPerson = ({ profile: { nickname, avatarUrl, bio } }: User) => ({ nickname, avatarUrl, subtitle: bio });
