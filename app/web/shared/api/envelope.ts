import { asRecord } from './answerReaders.ts';

/** REST answers come in an envelope of `code`, `msg` and `data`. An answer without a code is the data itself. */
export const isSuccessCode = (code: unknown) => code === undefined || code === null || code === 0 || code === 200;

export function envelopeCode(body: unknown, status = 200): number | undefined {
  const code = asRecord(body)?.code;
  if (code === undefined || code === null) return undefined;
  const number = Number(code);
  // A code that is no number counts as a refusal, unless the status is that of a gateway that could not reach the service.
  return Number.isNaN(number) ? Math.max(status, 400) : number;
}

export function envelopeMessage(body: unknown): string | undefined {
  const envelope = asRecord(body);
  return [envelope?.msg, envelope?.message].find((text): text is string => typeof text === 'string' && text !== '');
}
