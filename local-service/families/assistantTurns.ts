import { eventAnswer } from '#local-service/core/answers.ts';
import { type Call, type Core, type Endpoints, once } from '#local-service/core/family.ts';
import { foundIn } from '#local-service/core/refusal.ts';

/** What somebody has asked the assistant in a talk. */
interface Turn<Talk, Question> {
  readonly id: bigint;
  readonly talk: Talk;
  readonly question: Question;
  status: 'running' | 'completed' | 'cancelled' | 'superseded';
}

interface AssistantParts<Talk, Question> {
  /** Where a talk is found, as `task/publish-flow/session/:sessionId`. */
  readonly path: string;
  readonly talkIn: (call: Call) => Talk;
  /** Reads what is asked, and of which talk. */
  readonly ask: (call: Call) => readonly [talk: Talk, question: Question];
  /** What is said while the assistant reads. */
  readonly reading: string;
  /** What it says bit by bit until its answer stands in the talk. */
  readonly spoken: (talk: Talk, question: Question) => string;
  readonly answer: (talk: Talk, question: Question) => void;
  /** Whether the answer would undo what was saved since. */
  readonly isOvertaken?: (talk: Talk, question: Question) => boolean;
  readonly readinessOf: (talk: Talk) => { readonly riskLevel: string };
  /** The talk after the answer, as its writer reads it. */
  readonly rowOf: (talk: Talk) => object;
  readonly revisionOf: (talk: Talk) => number;
  readonly tell: (talk: Talk, type: `publish.${string}`, fields: object) => void;
}

const turnTime = 900;

/** The turns of a talk in which something is written: each can be followed and stopped while the assistant thinks. */
export function assistantTurns<Talk, Question>({ clock, newId }: Core, parts: AssistantParts<Talk, Question>): Endpoints {
  const { path: base, talkIn, readinessOf, tell } = parts;
  const turns: Turn<Talk, Question>[] = [];

  const turnIn = (call: Call) => {
    const talk = talkIn(call);
    return foundIn(turns, (turn) => turn.id === call.path.id('turnId') && turn.talk === talk, '这一轮整理不存在');
  };
  const row = ({ id, talk, status }: Turn<Talk, Question>) => ({
    turnId: id,
    status,
    ...((status === 'completed' || status === 'superseded') && { readiness: readinessOf(talk), ...parts.rowOf(talk) }),
  });

  function end(turn: Turn<Talk, Question>) {
    if (turn.status !== 'running') return;
    turn.status = parts.isOvertaken?.(turn.talk, turn.question) ? 'superseded' : 'completed';
    if (turn.status === 'completed') parts.answer(turn.talk, turn.question);
    tell(turn.talk, 'publish.turn_done', { turnId: turn.id, state: turn.status, publishRevision: String(parts.revisionOf(turn.talk)) });
  }

  async function* eventsOf(turn: Turn<Talk, Question>) {
    yield ['turn_stage', { text: parts.reading }] as const;
    const text = parts.spoken(turn.talk, turn.question);
    for (let shown = 4; turn.status === 'running'; shown += 6) {
      await clock.wait(60);
      yield ['delta', { text: text.slice(0, shown) }] as const;
    }
    yield [turn.status === 'cancelled' ? 'error' : 'turn_done', row(turn)] as const;
  }

  return {
    [`POST ${base}/turns`]: once('clientTurnId', (call) => {
      const [talk, question] = parts.ask(call);
      const turn: Turn<Talk, Question> = { id: newId(), talk, question, status: 'running' };
      turns.push(turn);
      clock.after(turnTime, () => end(turn));
      return { turnId: turn.id };
    }),
    [`GET ${base}/turns/:turnId`]: (call: Call) => row(turnIn(call)),
    [`GET ${base}/turns/:turnId/stream`]: (call: Call) => eventAnswer(eventsOf(turnIn(call))),
    [`POST ${base}/turns/:turnId/cancel`]: (call: Call) => {
      const turn = turnIn(call);
      if (turn.status === 'running') turn.status = 'cancelled';
    },
    [`POST ${base}/precheck`]: (call: Call) => {
      const talk = talkIn(call);
      const readiness = readinessOf(talk);
      if (call.query.flag('deep', false)) {
        const { riskLevel } = readiness;
        clock.after(turnTime, () => tell(talk, 'publish.precheck_done', { riskLevel }));
      }
      return readiness;
    },
  };
}
