import { timeText } from '#local-service/core/clock.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { foundIn, refuse } from '#local-service/core/refusal.ts';
import { perUser, type User } from '#local-service/core/users.ts';
import { assistantTurns } from '#local-service/families/assistantTurns.ts';
import { capabilities } from './capabilities.ts';
import { nextQuestionOf, readinessOf, respond } from './cardAssistant.ts';
import { blankSnapshot, type Capability, missingIn, type Snapshot } from './records.ts';

/** The talk in which somebody writes a card. Each user has one that is active. */
interface CardTalk {
  readonly id: bigint;
  readonly owner: User;
  revision: number;
  capability?: Capability;
  snapshot: Snapshot;
  status: 'active' | 'draft_saved' | 'submitted' | 'abandoned';
  changedAt: number;
  readonly messages: Message[];
}

interface Message {
  readonly id: bigint;
  readonly sequenceNo: number;
  readonly role: 'user' | 'assistant';
  readonly content: string;
  readonly extractedFields?: object;
}

/** What is asked of the assistant, and the fields as they stand beside it. */
interface Question {
  readonly content: string;
  readonly patch?: Readonly<Record<string, unknown>> | undefined;
}

/** How a card comes to be: by its fields, or in a talk with the assistant. */
export function cardPublishing(core: Core) {
  const { clock, newId, publish, family } = core;
  const { add, capabilityOf, editableIn, sendToReview, state } = family(capabilities);
  const all: CardTalk[] = [];
  const activeOf = perUser((): { talk?: CardTalk } => ({}));

  function open(owner: User, capability?: Capability): CardTalk {
    const start = { id: newId(), owner, capability, revision: 1, changedAt: clock.now(), messages: [] };
    const talk: CardTalk = { ...start, snapshot: capability?.snapshot ?? blankSnapshot, status: capability ? 'draft_saved' : 'active' };
    all.push(talk);
    activeOf(owner.id).talk = talk;
    return talk;
  }

  /** With its card a talk is gone. */
  function activeTalkOf({ id }: User): CardTalk | undefined {
    const { talk } = activeOf(id);
    return !talk?.capability || state.capabilities.includes(talk.capability) ? talk : undefined;
  }

  const talkIn = ({ user, path }: Call) =>
    foundIn(all, ({ id, owner }) => id === path.id('sessionId') && owner === user, '发布会话不存在或已失效');

  /** The talk that a write names, while nobody else has changed it. */
  function writableIn(call: Call): CardTalk {
    const talk = talkIn(call);
    const { expectedRevision } = call.body.values;
    if (talk.status === 'abandoned') refuse(409, '发布会话已放弃');
    if (String(expectedRevision) !== String(talk.revision)) refuse(409, '草稿版本已更新，请重新读取后再编辑');
    return talk;
  }

  function change(talk: CardTalk, fields: Partial<CardTalk>) {
    Object.assign(talk, fields, { revision: talk.revision + 1, changedAt: clock.now() });
  }

  /** Takes over what can still be changed; the rest is under review or approved. */
  function written({ capability, snapshot }: CardTalk, sent: Snapshot): Snapshot {
    const editable = capability ? editableIn(capability) : { card: true, pack: true };
    const { servicePackage } = editable.pack ? sent : snapshot;
    return { ...(editable.card ? sent : snapshot), servicePackage };
  }
  const sentIn = ({ body }: Call) => body.record('snapshot').values as unknown as Snapshot;

  function row(talk: CardTalk) {
    const { id, revision, capability, snapshot, status, changedAt, messages } = talk;
    const editable = capability ? editableIn(capability) : { card: true, pack: true };
    return {
      sessionId: id,
      publishRevision: revision,
      capabilityId: capability?.id,
      capabilityEditable: editable.card,
      servicePackageEditable: editable.pack,
      editScope: editable.card ? 'all' : 'package_only',
      status,
      updateTime: timeText(changedAt),
      // Until somebody writes in it there is nothing to go on with.
      snapshot: snapshot === blankSnapshot ? {} : { ...snapshot, servicePackage: { ...snapshot.servicePackage, id: capability?.pack.id } },
      messages,
      analysis: messages.length > 0 ? { dynamicChips: [], readiness: readinessOf(snapshot) } : undefined,
      missingFields: missingIn(snapshot),
      nextQuestion: nextQuestionOf(snapshot),
    };
  }

  function answer(talk: CardTalk, { content, patch }: Question) {
    const { snapshot, reply } = respond(content, patch, talk.snapshot);
    const sequenceNo = talk.messages.length + 1;
    talk.messages.push(
      { id: newId(), sequenceNo, role: 'user', content },
      { id: newId(), sequenceNo: sequenceNo + 1, role: 'assistant', content: reply, extractedFields: { readiness: readinessOf(snapshot) } },
    );
    change(talk, { snapshot: written(talk, snapshot), status: 'active' });
  }

  const questionIn = ({ body }: Call): Question => ({
    content: body.text('content').trim(),
    patch: body.record('patch', undefined)?.values,
  });

  const base = 'user/capability/conversation';
  const endpoints: Endpoints = {
    [`GET ${base}/active`]: ({ user }) => {
      const talk = activeTalkOf(user);
      return talk && row(talk);
    },
    [`POST ${base}/start`]: ({ user, body }) => {
      const talk = activeTalkOf(user);
      const capabilityId = body.id('capabilityId', null);
      if (capabilityId) {
        const capability = capabilityOf(capabilityId);
        if (capability.owner !== user) refuse(403, '只能编辑自己的能力卡');
        return row(open(user, capability));
      }
      if ('expectedActiveSessionId' in body.values && body.id('expectedActiveSessionId', null) !== (talk?.id ?? null)) {
        refuse(409, '发布会话已变化，请重新读取');
      }
      return row(talk && body.flag('resume', true) ? talk : open(user));
    },
    [`GET ${base}/:sessionId`]: (call) => row(talkIn(call)),
    [`POST ${base}/:sessionId/abandon`]: (call) => {
      const talk = talkIn(call);
      change(talk, { status: 'abandoned' });
      const active = activeOf(call.user.id);
      if (active.talk === talk) active.talk = undefined;
    },
    [`PUT ${base}/:sessionId/draft`]: (call) => {
      const talk = writableIn(call);
      change(talk, { snapshot: written(talk, sentIn(call)), status: 'active' });
      return row(talk);
    },
    [`POST ${base}/:sessionId/save`]: (call) => {
      const talk = writableIn(call);
      const snapshot = written(talk, sentIn(call));
      if (!snapshot.capabilityName.trim()) refuse(400, '请填写能力名称');
      const submitForReview = call.body.flag('submitForReview');
      if (submitForReview && missingIn(snapshot).length > 0) refuse(400, '服务约定尚未完整，暂不能送审');
      const capability = talk.capability ?? add(call.user, snapshot);
      Object.assign(capability, { snapshot, revisedFrom: undefined });
      const editable = submitForReview ? sendToReview(capability) : undefined;
      change(talk, { capability, snapshot, status: editable ? 'submitted' : 'draft_saved' });
      return {
        capabilityId: capability.id,
        submitted: editable !== undefined,
        submissionScope: editable && !editable.card ? 'package_only' : 'all',
      };
    },
    [`POST ${base}/:sessionId/message`]: (call) => {
      const talk = writableIn(call);
      answer(talk, questionIn(call));
      return row(talk);
    },
    ...assistantTurns<CardTalk, Question>(core, {
      path: `${base}/:sessionId`,
      talkIn,
      ask: (call) => [writableIn(call), questionIn(call)],
      reading: '能力助手正在整理服务方案…',
      spoken: ({ snapshot }, { content, patch }) => respond(content, patch, snapshot).reply,
      answer,
      readinessOf: ({ snapshot }) => readinessOf(snapshot),
      rowOf: (talk) => ({ conversation: row(talk) }),
      revisionOf: ({ revision }) => revision,
      tell,
    }),
  };

  function tell({ id, owner, capability }: CardTalk, type: `publish.${string}`, fields: object) {
    publish(owner.id, { type, bizType: 'capability', sessionId: id, capabilityId: capability?.id, ...fields, authoritative: false });
  }

  return {
    endpoints,
    control: {
      /** The owner changes the card's name in another window. */
      rename(userId: bigint, capabilityName: string) {
        const { talk } = activeOf(userId);
        if (talk) change(talk, { snapshot: { ...talk.snapshot, capabilityName } });
      },
    },
  };
}
