import type { Fields } from '#local-service/core/fields.ts';
import type { WorkflowCase } from './records.ts';

/** Somebody who looks at a case. */
export interface Seen {
  readonly one: WorkflowCase;
  readonly userId: bigint;
  readonly isStaff: boolean;
}

/** One thing that can be done with a case: when, and what it does. It may give the word for how it went. */
export interface Move {
  readonly may: (seen: Seen) => boolean;
  readonly act: (seen: Seen, data: Fields) => unknown;
}

export type Moves = Readonly<Record<string, Move>>;

export const isOwner = ({ one, userId }: Seen) => one.ownerId === userId;
