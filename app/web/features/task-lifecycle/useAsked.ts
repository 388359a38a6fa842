import { useState } from 'react';
import { payloadSignature } from '#web/shared/commands/requestKeys.ts';

/**
 * What the user is being asked in a dialog, about what stands on the screen. Another window may change that meanwhile: then the question is
 * gone, for a yes counts for nothing else.
 */
export function useAsked<Question>(about: unknown): [asked: Question | undefined, ask: (question?: Question) => void] {
  const shown = payloadSignature(about);
  const [asked, setAsked] = useState<{ readonly question: Question; readonly about: string }>();
  if (asked && asked.about !== shown) setAsked(undefined);
  return [asked && asked.about === shown ? asked.question : undefined, (question) => setAsked(question && { question, about: shown })];
}
