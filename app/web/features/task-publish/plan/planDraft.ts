import { type PublishSession, planTextOf } from '#web/features/task-publish/publishRecords.ts';
import type { TaskPublishDraft, TaskPublishDraftNode } from '#web/features/task-publish/taskDraft.ts';
import type { NodeChange } from './nodeEditor.ts';
import { commaList, draftNodesToPayload, nodeFingerprint, parseNodeDependencies, serverNodesToDraftNodes } from './nodeMapping.ts';
import type { PlanChange } from './planEditor.ts';

/** What becomes of the local draft once the account shows a plan or its nodes. */

/**
 * `before`: the account's plan until now. Nodes carry out a plan, so they do not outlive it. What is typed while a plan is being saved or
 * confirmed stays, in this window or another; a plan that the service has written, or the user has chosen, takes its place.
 */
export function draftAfterPlan(draft: TaskPublishDraft, session: PublishSession, change: PlanChange, before: string) {
  const plan = planTextOf(session);
  /** What the nodes were made for. */
  const nodePlan = change === 'adopt' ? draft.planMarkdown : (draft.serverPlanBody ?? before);
  const dropsNodes = draft.nodes.length > 0 && change !== 'confirm' && nodePlan !== plan;
  const isOther = draft.planMarkdown !== plan;
  const keepsText = isOther && (change === 'save' || change === 'confirm');
  return {
    dropsNodes,
    dropsText: isOther && !keepsText && draft.planMarkdown !== before,
    draft: { ...draft, ...planFields(session), ...(keepsText && typedPlan(draft)), ...(dropsNodes && { nodes: [] }) },
  };
}

/** What was typed while the nodes were on their way to the account stays. */
export function draftAfterNodes(draft: TaskPublishDraft, session: PublishSession, change: NodeChange): TaskPublishDraft {
  const { nodes, planMarkdown, taskMode } = draft;
  const account = planFields(session);
  const hasNewPlan = change === 'save' && planMarkdown !== account.planMarkdown;
  const hasNewNodes = change === 'save' && nodeFingerprint(draftNodesToPayload(nodes, taskMode)) !== nodeFingerprint(session.nodeDrafts);
  return {
    ...draft,
    ...account,
    ...(hasNewPlan && typedPlan(draft)),
    nodes: hasNewNodes ? nodes : serverNodesToDraftNodes(session.nodeDrafts),
  };
}

const typedPlan = ({ planMarkdown }: TaskPublishDraft) => ({ planMarkdown, humanConfirmationStatus: 'pending' }) as const;

function planFields(session: PublishSession) {
  const planMarkdown = planTextOf(session);
  return {
    planMarkdown,
    serverPlanBody: planMarkdown,
    serverPlanRevision: session.publishRevision,
    humanConfirmationStatus: session.solutionPlan?.humanConfirmationStatus === 'confirmed' ? 'confirmed' : 'pending',
  } as const;
}

type Nodes = readonly TaskPublishDraftNode[];

/** The list without the node, numbered anew. Nothing when another node waits for it. */
export function withoutNode(nodes: Nodes, { id, seq: gone }: TaskPublishDraftNode): Nodes | undefined {
  if (nodes.some((node) => node.id !== id && parseNodeDependencies(node).includes(gone))) return undefined;
  const left = nodes.filter((node) => node.id !== id);
  const numbers = new Map(left.map(({ seq }, at) => [seq, at + 1]));
  return left.map((node, at) => ({
    ...node,
    seq: at + 1,
    dependsOnCsv: parseNodeDependencies(node)
      .flatMap((seq) => numbers.get(seq) ?? [])
      .join(','),
  }));
}

/** The list with the node in its place, or at the end when it is new. */
export const withNode = (nodes: Nodes, node: TaskPublishDraftNode): Nodes =>
  nodes.some(({ id }) => id === node.id) ? nodes.map((known) => (known.id === node.id ? node : known)) : [...nodes, node];

/** The node's list of those that come first, with this one in it or out of it. */
export function toggleDependency(node: TaskPublishDraftNode, seq: number, isNeeded: boolean): string {
  const others = parseNodeDependencies(node).filter((known) => known !== seq);
  return commaList((isNeeded ? [...others, seq].sort((one, other) => one - other) : others).join(','));
}
