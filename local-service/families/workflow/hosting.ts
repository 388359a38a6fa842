/*
 * Defines what can be done with a case once it is submitted, by working on its `work` record. Some
 * moves note observations, advice or a due time, others pass a question to the staff and back, and
 * those beginning with `sim_` play the host. Most of the latter follow the table `course`, which
 * gives the next phase for a phase and a move; a move that the table does not list for the current
 * phase is not offered.
 */
import { day, timeText } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { isOwner, type Move, type Moves, type Seen } from './moves.ts';
import type { Work } from './records.ts';

/** What the simulated host does at each phase of the work, and where it leads. */
const course: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  review: { sim_review: 'funding' },
  funding: { sim_fund: 'visibility_check' },
  visibility_check: { sim_list: 'matching' },
  matching: { sim_invite: 'matching', sim_claim: 'execution' },
  execution: { sim_deliver: 'acceptance' },
  acceptance: { sim_revise: 'revision', sim_accept: 'closed' },
  revision: { sim_deliver: 'acceptance' },
};

/** How a submitted case goes on: what its owner and the staff look into, and what the simulated host plays. */
export function hosting({ clock, newId }: Pick<Core, 'clock' | 'newId'>): Moves {
  const dueIn = (days: number) => timeText(clock.now() + days * day);

  // Makes a move that leaves the phase alone. Without `phases` it is offered as long as the work
  // is open.
  const follow = (act: (work: Work) => void, phases?: readonly string[]): Move => ({
    may: (seen) => isOpen(seen) && (!phases || phases.includes(workOf(seen).phase)),
    act: (seen) => act(workOf(seen)),
  });

  // Makes a move for the owner that follows the table. The name must be the key under which the
  // move is listed there, and work that has become a task on the platform is not simulated.
  const simulate = (name: string, act: (work: Work, text: (field: string) => string) => void = () => undefined): Move => ({
    may: (seen) => isOpen(seen) && isOwner(seen) && isReady(name, workOf(seen)),
    act(seen, data) {
      const work = workOf(seen);
      act(work, data.text);
      // Comes after `act`, so a refusal there leaves the phase as it was. In `acceptance`,
      // `sim_accept` leads to `closed`; `sim_invite` stays in `matching`, so it can be repeated.
      work.phase = course[work.phase]?.[name] ?? work.phase;
    },
  });

  // What is accepted or sent back must be the delivery last made, not an earlier one still on the
  // screen.
  const agreeOn = (work: Work, ref: string) => {
    if (ref !== work.observation.artifact_ref) refuse(409, '交付版本已更新，请刷新后重新核对', 409);
  };

  return {
    observe: follow((work) => {
      work.observation.host_status = work.phase;
      // The first observation sets the reference; later ones keep what is there.
      work.observation.evidence_ref ??= `OB-${newId()}`;
    }),
    follow_up: follow((work) => {
      // Counts from now, so repeating it moves the date on and does not add days to the old one.
      work.dueAt = dueIn(1);
    }),
    propose_match: follow(
      (work) => {
        work.advice = { reason: '做过同类任务，近期有空', refs: ['陈屿', '赵可'] };
      },
      ['matching'],
    ),
    precheck_delivery: follow(
      (work) => {
        work.advice = { reason: '与验收条件逐项比对', missing: ['交付说明'] };
      },
      ['execution', 'revision'],
    ),
    open_handoff: {
      // One handoff at a time: the next can be opened after `finish_handoff` has cleared this one.
      may: (seen) => isOpen(seen) && !workOf(seen).handoff,
      act(seen, data) {
        workOf(seen).handoff = { id: newId(), reason: data.text('reason'), dueAt: dueIn(1) };
      },
    },
    claim_handoff: {
      may: (seen) => seen.isStaff && handoffOf(seen) !== undefined && !handoffOf(seen)?.ownerId,
      act(seen, data) {
        // The id shows which handoff the user saw. If it was finished and another opened
        // meanwhile, the claim is refused.
        const handoff = expectHandoff(seen, data.id('handoff_id'));
        workOf(seen).handoff = { ...handoff, ownerId: seen.userId };
      },
    },
    finish_handoff: {
      // Does not ask whether the work is open, so a claimed handoff can still be finished after
      // the work has ended. Without a handoff the comparison fails.
      may: (seen) => handoffOf(seen)?.ownerId === seen.userId,
      act(seen, data) {
        expectHandoff(seen, data.id('handoff_id'));
        const work = workOf(seen);
        work.resolution = data.text('resolution');
        work.handoff = undefined;
      },
    },

    sim_dispatch: {
      // A repair starts in a phase that the table does not know, so this move checks and sets the
      // phase itself, and it belongs to the staff rather than the owner.
      may: ({ one, isStaff }) => isStaff && one.packId === 'facility-repair' && one.work?.phase === 'registered',
      act(seen, data) {
        const { observation } = workOf(seen);
        observation.assignee_ref = data.text('assignee');
        observation.evidence_ref = `PG-${newId()}`;
        observation.completion_receipt = { assignee: observation.assignee_ref, dispatchedAt: timeText(clock.now()), simulated: true };
        workOf(seen).phase = 'dispatched';
      },
    },
    sim_review: simulate('sim_review'),
    sim_fund: simulate('sim_fund'),
    sim_list: simulate('sim_list'),
    sim_invite: simulate('sim_invite', (work, text) => {
      // This is what makes `sim_claim` possible, which needs an assignee.
      work.observation.assignee_ref = text('assignee');
    }),
    sim_claim: simulate('sim_claim'),
    sim_deliver: simulate('sim_deliver', (work, text) => {
      work.observation.delivery_summary = text('summary');
      // The number after the V goes up by one: no delivery yet counts as V0 and gives V1, and V2
      // gives V3.
      work.observation.artifact_ref = `V${Number(String(work.observation.artifact_ref ?? 'V0').slice(1)) + 1}`;
    }),
    sim_revise: simulate('sim_revise', (work, text) => agreeOn(work, text('artifact_ref'))),
    sim_accept: simulate('sim_accept', (work, text) => {
      // Checked first, so that a stale version leaves no acceptance reference behind.
      agreeOn(work, text('artifact_ref'));
      work.observation.acceptance_ref = `YS-${newId()}`;
    }),
  };
}

const endPhases = ['closed', 'cancelled'];

/**
 * The case itself stays `submitted` to the end; whether it is over shows in the phase of its work.
 */
const isOpen = ({ one }: Seen) => one.phase === 'submitted' && one.work !== undefined && !endPhases.includes(one.work.phase);

/** Nobody can accept an invitation that was not sent. */
const isReady = (name: string, { phase, observation, taskId }: Work) =>
  !taskId && course[phase]?.[name] !== undefined && (name !== 'sim_claim' || observation.assignee_ref !== undefined);

/**
 * The checks in `may` ask `isOpen` first, so a case without work is simply not offered the move
 * and this refusal is not reached there.
 */
const workOf = ({ one }: Seen): Work => one.work ?? refuse(409, '任务尚未提交', 409);
const handoffOf = ({ one }: Seen) => one.work?.handoff;

function expectHandoff(seen: Seen, id: bigint) {
  const handoff = handoffOf(seen);
  return handoff?.id === id ? handoff : refuse(409, '交接已变化，请刷新', 409);
}
