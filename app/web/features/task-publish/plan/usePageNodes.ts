import type { PublishPage } from '#web/features/task-publish/entry/publishPage.ts';
import { type PublishSession, planTextOf } from '#web/features/task-publish/publishRecords.ts';
import { linkOf, type SessionPanelState } from '#web/features/task-publish/sessionPanel.ts';
import { isFieldSkipped } from '#web/features/task-publish/taskDraft.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { type NodeChange, useNodeDraftEditor } from './nodeEditor.ts';
import { draftAfterNodes, nodesOverNewest } from './planDraft.ts';

interface PageNodesOptions {
  /** Where it stands beside them. What was read for it is not read again. */
  readonly plan?: SessionPanelState;
  /** The nodes of this computer are about to be replaced. */
  readonly beforeReplace: () => void;
  /** The draft holds what the account shows. */
  readonly accepted: (change: NodeChange) => void;
}

/** The account's nodes, for the steps of the publish page: what comes from there comes into its draft. */
export function usePageNodes(page: PublishPage, { plan, beforeReplace, accepted }: PageNodesOptions) {
  return useNodeDraftEditor({
    ...linkOf(useController(page).draft),
    ...(plan && { enabled: plan.phase !== 'loading', revision: plan.active?.publishRevision, readForPlan: plan.active }),
    beforeReplace,
    seen: (session) => followNodes(page, session),
    accepted(session, change) {
      if (!page.saveLocalDraft(draftAfterNodes(page.getState().draft, session, change))) {
        throw new Error('账号节点已回读，但本机副本保存失败，请重新读取。');
      }
      page.setStatus('');
      accepted(change);
    },
  });
}

/** Takes in what another window or computer has made of the nodes, as long as they carry out the plan that stands here. */
function followNodes(page: PublishPage, session: PublishSession): void {
  const { draft } = page.getState();
  const isOfPlan = draft.planMarkdown === planTextOf(session) && !isFieldSkipped(draft, 'nodes');
  if (isOfPlan) page.takeIn(nodesOverNewest(draft, session));
}
