import { RequestError } from '#web/shared/api/requestError.ts';

/** What a failed write means: it did not happen, it met a newer state, or nobody knows. */
export type Outcome = 'refused' | 'conflict' | 'unconfirmed';

/** Which codes each family of commands takes for a definite answer. */
const isDefinite = {
  desk: (code: number) => code < 500 && code !== 408,
  journal: (code: number) => code >= 400 && code < 500,
  signature: () => true,
} satisfies Record<string, (code: number) => boolean>;

export type CommandFamily = keyof typeof isDefinite;

/** Answers given before a command is looked at: too many requests, and a question that the user declined. */
const doorCodes: readonly unknown[] = [429, 461];

/** `isRepeat`: an earlier attempt at the same command was left unconfirmed. */
export function outcomeOf(failure: unknown, family: CommandFamily, { isRepeat = false } = {}): Outcome {
  const code = failure instanceof RequestError ? failure.code : undefined;
  // A 401 speaks of the sign-in. What became of an earlier attempt at the command it does not tell.
  if (code === undefined || code === 401 || isStaleSession(failure) || !isDefinite[family](code)) return 'unconfirmed';
  if (isRepeat && doorCodes.includes(code)) return 'unconfirmed';
  return code === 409 ? 'conflict' : 'refused';
}

/** The client's own refusal to go on under another sign-in: the service may have carried the command out. */
export const isStaleSession = (failure: unknown) =>
  failure instanceof RequestError && failure.code === 409 && failure.httpStatus === undefined;

export const failureText = (failure: unknown, fallback: string) =>
  failure instanceof Error && failure.message.trim() ? failure.message : fallback;
