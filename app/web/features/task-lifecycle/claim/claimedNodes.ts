import { taskApi } from '#web/features/task-lifecycle/taskApi.ts';
import type { ClaimReceipt } from '#web/features/task-lifecycle/taskRecords.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

const pageSize = 100;
const maxPages = 100;

/** Looks for what was claimed among the nodes that the user owns, and fails when it is not all there. */
export async function verifyClaimedNodes(
  taskId: BusinessId,
  nodeId: BusinessId | '',
  actor: string,
  receipt: ClaimReceipt,
  isCurrent: () => boolean,
): Promise<void> {
  const needed = nodeId ? 1 : (receipt.claimedNodeCount ?? 0);
  if (!actor || !Number.isSafeInteger(needed) || needed < 1) throw new Error('领取回执未提供可核对的正式节点');

  // By id, as a row comes twice when the list grows between two pages.
  const seen = new Set<BusinessId>();
  const claimed = new Set<BusinessId>();
  for (let pageNo = 1; pageNo <= maxPages && isCurrent(); pageNo += 1) {
    const { list, hasMore, total } = await taskApi.getNodeMine(undefined, { pageNo, pageSize });
    for (const row of list) {
      if (!row.id) continue;
      seen.add(row.id);
      if (row.taskId === taskId && row.ownerUserId === actor && (!nodeId || row.id === nodeId)) claimed.add(row.id);
    }
    if (claimed.size >= needed) return;
    const isLast = !hasMore && (total === undefined ? list.length < pageSize : total <= seen.size);
    if (list.length === 0 || isLast) break;
  }
  throw new Error('已收到领取回执，负责人记录尚未核对一致，请继续核对');
}
