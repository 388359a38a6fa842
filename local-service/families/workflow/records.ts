import { createHash } from 'node:crypto';
import { writeJson } from '#local-service/core/json.ts';

/** A case as the service holds it. What may be done with it is worked out when it is asked for. */
export interface WorkflowCase {
  readonly id: string;
  readonly ownerId: bigint;
  readonly packId: keyof typeof packs;
  readonly host: 'simulation' | 'telvaro';
  readonly fields: Record<string, unknown>;
  readonly trace: TraceEvent[];
  phase: Phase;
  /** Raised by every event that changes something. */
  revision: number;
  /** What the fields could become. */
  proposal?: Readonly<Record<string, unknown>> | undefined;
  /** What would be submitted, word for word. */
  preview?: object | undefined;
  receipt?: object;
  /** Who of the staff has taken it on. */
  handlerId?: bigint | undefined;
  work?: Work;
}

type Phase =
  'collecting' | 'awaiting_clarification' | 'plan_proposed' | 'awaiting_approval' | 'handoff_pending' | 'submitted' | 'cancelled';

/** How the host gets on with a submitted case. */
export interface Work {
  /** The task on the platform that has become of it. */
  readonly taskId?: bigint;
  phase: string;
  dueAt?: string;
  readonly observation: Record<string, unknown>;
  advice?: object;
  handoff?: { readonly id: bigint; readonly reason: string; readonly dueAt: string; ownerId?: bigint } | undefined;
  resolution?: string;
}

interface TraceEvent {
  readonly seq: number;
  readonly actor_ref: string;
  readonly action: string;
  readonly lifecycle: string;
  readonly details: object;
}

/** What each kind of case has to know before it can go on, and how the service asks for it. */
export const packs = {
  'telvaro-task': {
    questions: {
      goal: '需要完成什么？请说明背景和期望交付的内容。',
      budget: '预算是多少元？',
      duration_days: '希望多少天内完成？',
      criteria: '怎样算完成？请说明验收条件。',
    },
    further: ['title', 'deadline', 'whole_delivery_days', 'revision_limit', 'nodes', 'mode', 'visibility', 'invitees', 'plan_markdown'],
  },
  'facility-repair': {
    questions: {
      location: '故障在什么位置？',
      problem: '出了什么故障？',
      access_window: '维修员什么时段可以进场？',
      contact_scope: '联系方式可以给谁看？',
    },
    further: [],
  },
} as const;

/** The first thing that is still to be asked. */
export const missingField = ({ packId, fields }: WorkflowCase): string | undefined =>
  Object.keys(packs[packId].questions).find((key) => fields[key] == null);

/** Names exactly this content, so that nobody agrees to what has changed since. */
export const digestOf = (content: unknown) => createHash('sha256').update(writeJson(content)).digest('hex');
