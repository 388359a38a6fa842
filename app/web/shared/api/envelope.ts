import { asRecord } from './answerReaders.ts';

/** What every REST answer is wrapped in. An answer without a code carries its data bare. */
export const isSuccessCode = (code: unknown) => code === undefined || code === null || code === 0 || code === 200;

export function envelopeCode(body: unknown): number | undefined {
  const code = asRecord(body)?.code;
  if (code === undefined || code === null) return undefined;
  const number = Number(code);
  // A word in place of a number is still a refusal.
  return Number.isNaN(number) ? 400 : number;
}

export function envelopeMessage(body: unknown): string | undefined {
  const envelope = asRecord(body);
  return [envelope?.msg, envelope?.message].find((text): text is string => typeof text === 'string' && text !== '');
}
