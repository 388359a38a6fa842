/*
 * Defines the moves that fill in a case, get its content approved and submit it, along with
 * cancelling it and handing it to the staff. Messages, edits and accepted plans all end in
 * `change`, which writes the fields, drops any proposal or preview and works out the phase again.
 * That is why a confirmation has to come after the last change: `prepare` takes the preview, and
 * `confirm` submits if the digest sent along still fits it.
 */
import type { Fields } from '#local-service/core/fields.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { isOwner, type Move, type Moves, type Seen } from './moves.ts';
import { digestOf, missingField, packs, type WorkflowCase } from './records.ts';
import { taskFieldsIn, taskPlanFor } from './taskOfCase.ts';

/** How a case is put together, up to its submission. `submit` hands it to its host. */
export const drafting = (submit: (one: WorkflowCase) => void): Moves => ({
  message: {
    may: isDrafting,
    act({ one }, data) {
      const learned = learn(one, data.text('text', ''));
      // Nothing could be drawn from the text, so the case stays untouched and the caller is told
      // to ask for an edit of the fields.
      if (Object.keys(learned).length === 0) return 'structured_edit_required';
      change(one, learned);
    },
  },
  edit: { may: isDrafting, act: ({ one }, data) => change(one, fieldsIn(one, data)) },
  propose_plan: {
    may: (seen) => isDrafting(seen) && seen.one.packId === 'telvaro-task' && !missingField(seen.one),
    act({ one }) {
      one.proposal = taskPlanFor(one);
      one.preview = undefined;
      one.phase = 'plan_proposed';
    },
  },
  accept_plan: {
    may: (seen) => isDrafting(seen) && seen.one.proposal !== undefined,
    act({ one }, data) {
      // The digest names the plan that the user has seen. If another was proposed since, accepting
      // is refused.
      if (data.text('proposal_digest') !== digestOf(one.proposal)) refuse(409, '方案已更新，请刷新后重新核对', 409);
      // Accepting copies the plan into the fields and clears the proposal, which in turn makes
      // `prepare` possible.
      change(one, one.proposal ?? {});
    },
  },
  prepare: {
    // An open proposal blocks this: it has to be accepted, or dropped by a change, first.
    may: (seen) => isDrafting(seen) && !missingField(seen.one) && !seen.one.proposal && !seen.one.preview,
    act({ one }) {
      // A copy, so that the preview does not share its top-level fields with the case.
      one.preview = { ...one.fields };
      one.phase = 'awaiting_approval';
    },
  },
  confirm: {
    may: (seen) => isDrafting(seen) && seen.one.preview !== undefined,
    act({ one }, data) {
      if (data.text('digest') !== digestOf(one.preview)) refuse(409, '送审内容已更新，请刷新后重新核对', 409);
      submit(one);
    },
  },
  cancel: phase('cancelled', (seen) => isDrafting(seen) || (isOwner(seen) && seen.one.phase === 'handoff_pending')),
  handoff: phase('handoff_pending', isDrafting),
  claim: {
    may: ({ one, isStaff }) => isStaff && one.phase === 'handoff_pending' && !one.handlerId,
    act({ one, userId }) {
      one.handlerId = userId;
    },
  },
  handoff_resolve: {
    // Being on the staff is not enough; it has to be the one who claimed the case.
    may: ({ one, userId }) => one.phase === 'handoff_pending' && one.handlerId === userId,
    act({ one }, data) {
      one.handlerId = undefined;
      change(one, fieldsIn(one, data));
    },
  },
});

/**
 * `handoff_pending` is missing on purpose of the check below: while the staff has the case, its
 * owner cannot edit it.
 */
const draftPhases: readonly string[] = ['collecting', 'awaiting_clarification', 'plan_proposed', 'awaiting_approval'];

function isDrafting(seen: Seen) {
  return isOwner(seen) && draftPhases.includes(seen.one.phase);
}

function phase(to: WorkflowCase['phase'], may: Move['may']): Move {
  return {
    may,
    act({ one }) {
      one.phase = to;
    },
  };
}

/** Whatever was proposed or shown for approval was made of the old fields. */
function change(one: WorkflowCase, fields: Readonly<Record<string, unknown>>) {
  for (const [key, value] of Object.entries(fields)) {
    // Null takes a field out, and if it was a required one the case goes back to awaiting
    // clarification.
    if (value === null) delete one.fields[key];
    else one.fields[key] = value;
  }
  one.proposal = undefined;
  one.preview = undefined;
  one.phase = missingField(one) ? 'awaiting_clarification' : 'collecting';
}

function fieldsIn({ packId }: WorkflowCase, data: Fields) {
  const { values } = data.record('fields', null) ?? { values: {} };
  const { questions, further } = packs[packId];
  // The fields that are asked for and the optional ones. `title` is thus accepted for a task but
  // refused for a repair, and one unknown field refuses the whole edit.
  const known: readonly string[] = [...Object.keys(questions), ...further];
  const unknown = Object.keys(values).find((key) => !known.includes(key));
  return unknown ? refuse(422, `字段不可修改：${unknown}`, 422) : values;
}

/** What the user's own words say of the case. */
function learn(one: WorkflowCase, text: string): Readonly<Record<string, unknown>> {
  const said = text.trim();
  const asked = missingField(one);
  if (!said || one.packId === 'telvaro-task') return said ? taskFieldsIn(said, one) : {};
  // The text is taken as the answer to the first open question: with `location` missing, it
  // becomes the location. Once all are answered it is added to the problem on a new line.
  return asked ? { [asked]: said } : { problem: `${one.fields.problem}\n${said}` };
}
