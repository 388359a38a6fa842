import { isEqual } from '#web/shared/commands/mergeEdits.ts';
import type { Draft } from './publishState.ts';
import type { PublishSteps } from './publishSteps.ts';

type Rules<Session, Form, Revision> = Pick<
  PublishSteps<Session, Form, Revision, string, unknown>,
  'isSame' | 'revisionOf' | 'isUntouched' | 'unanswered'
>;

/**
 * The form after a session has been read that holds `theirs`, and whether the user still sees what they saw before. Nothing when somebody
 * else has changed what the user was editing.
 */
export function formAfterReading<Session, Form extends object, Revision>(
  { form, stored, revision, sent }: Draft<Form, Revision>,
  session: Session | undefined,
  theirs: Form,
  { isSame, revisionOf, isUntouched: isUntouchedIn, unanswered }: Rules<Session, Form, Revision>,
): { readonly form: Form; readonly isSeen: boolean } | undefined {
  /** Whether each field of `theirs` is that of `stored` or of `other`: the service may have taken only a part of what was sent. */
  const isMixWith = (other: Form) =>
    Object.keys(theirs).every((name) => [stored, other].some((one) => isSame({ ...theirs, ...fieldOf(one, name) }, theirs)));

  const isTyped = !isSame(form, stored) && !isSame(form, theirs);
  // Nobody else has changed the form, though its revision may be newer, or it may hold what was sent from here.
  const isUntouched = session !== undefined && isUntouchedIn?.(session) === true;
  const isKnown =
    !session ||
    isUntouched ||
    isEqual(revision, revisionOf(session)) ||
    isSame(theirs, stored) ||
    (sent !== undefined && isMixWith(sent.form));
  // An older form from here has arrived late, over what the user has saved since. They still see the newer one, and save it again.
  const isLate = session !== undefined && !isSame(theirs, stored) && (unanswered?.(session) ?? []).some(isMixWith);
  if (isTyped && !isKnown && !isLate) return undefined;
  const stays = isTyped || isLate || isSame(form, theirs);
  return { form: stays ? form : theirs, isSeen: stays || isUntouched };
}

const fieldOf = (form: object, name: string) => Object.fromEntries(Object.entries(form).filter(([own]) => own === name));
