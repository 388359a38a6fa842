/*
 * Answers requests to deliver work, judge it and read its settlement, either for one node of a
 * task or for a whole task that consists of a single piece. A request is resolved to its task and
 * piece first, then the caller's right and the version the caller last saw are checked, and only
 * then does `course` change anything. Attachments, conversations, runs and agents are read from
 * other families to decide which files and runs a delivery may use. A handler for disputes is
 * registered along the way and takes both kinds of work.
 */
import { fileAnswer } from '#local-service/core/answers.ts';
import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import type { Fields } from '#local-service/core/fields.ts';
import { expectVersion, found, refuse, refuseFor } from '#local-service/core/refusal.ts';
import { agents } from '#local-service/families/agents/agents.ts';
import { disputes } from '#local-service/families/disputes.ts';
import { type Attachment, files } from '#local-service/families/files.ts';
import { im } from '#local-service/families/im/im.ts';
import { privateRuns } from '#local-service/families/privateRuns.ts';
import { materialRow, wholeSettlementRow } from './deliveryRows.ts';
import type { Piece, PieceOfTask } from './records.ts';
import { isPublisher, obstacleToDelivery, obstacleToDispute, obstacleToReview, ownPieces, revisionsOf, takesPart } from './rights.ts';
import { tasks } from './tasks.ts';

/**
 * Lengths are counted in UTF-16 units and the bounds themselves are allowed: a content of 20,000
 * passes, 20,001 is refused.
 */
const limits = { content: 20_000, note: 2_000, reason: 1_000, files: 20, evidence: 12 };

/** What owners deliver, what publishers say to it, and what either side asks the platform to decide: by nodes, or as a whole. */
export function deliveries({ family }: Core) {
  const { course, taskOf, nodeOf, nodeIn, state } = family(tasks);
  const { attachments } = family(files);
  const { conversations } = family(im).chat;
  const { artifactsOf, nodeRunsOf } = family(privateRuns);
  const { agentsOf } = family(agents);

  /** What somebody may put into a delivery: what they uploaded or their agents made, and what was sent to the task's group. */
  function materialOf(userId: bigint, { task }: PieceOfTask, id: bigint): Attachment {
    // An unknown id and a file that the user may not use get the same 403, so the answer does not
    // tell which ids exist. The scan status is looked at last, when the right to the file is
    // settled.
    const attachment = attachments.get(id);
    const isOwn = attachment?.ownerId === userId;
    if (!attachment || !(isOwn || sharedIn(task.id, userId).includes(attachment))) refuse(403, '没有使用该文件的权限');
    return attachment.scanStatus === 'clean' ? attachment : refuse(409, '文件扫描或审核尚未通过');
  }

  /** What a user has uploaded and not delivered elsewhere. Whoever waits for a scan finds the file here once it has passed. */
  function uploadsFor(userId: bigint, piece: Piece): Attachment[] {
    // The piece in question is left out, so files sent with its own earlier versions are still
    // offered when it has to be delivered again.
    const others = state.tasks.flatMap(({ pieces }) => pieces).filter((other) => other !== piece);
    const elsewhere = others.flatMap(({ deliveries: versions }) => versions.flatMap(({ files: sent = [] }) => sent));
    // The set compares attachments by identity, not by id. Artifacts are excluded because the
    // sources list them under a type of their own.
    const used = new Set([...artifactsOf(userId), ...elsewhere]);
    return [...attachments.values()].filter(
      (file) => file.ownerId === userId && file.scanStatus === 'clean' && file.posts.length === 0 && !used.has(file),
    );
  }

  function sharedIn(taskId: bigint, userId: bigint): Attachment[] {
    // A file counts as shared when one of its posts is in the task's conversation and this user is
    // among that post's readers. Being part of the task is not enough by itself.
    const groupId = conversations.about('task', taskId)?.id;
    return [...attachments.values()].filter(({ posts }) =>
      posts.some(({ conversationId, readers }) => conversationId === groupId && readers().includes(userId)),
    );
  }

  function contentIn(body: Fields, name: string): string {
    // Trimming comes before the test, so content made of blanks is refused as empty and blanks at
    // the ends don't count towards the limit.
    const content = body.text(name).trim();
    return content && content.length <= limits.content ? content : refuse(400, `请填写交付说明，最多 ${limits.content} 字`);
  }

  function sendBack(call: Call, { task, piece }: PieceOfTask, checks?: Fields[]) {
    // Reason and remaining revisions are both checked before `course` is called, so a refusal
    // leaves the piece as it was. The review that comes back gives the node endpoint its receipt
    // id.
    const reason = call.body.text('reason', '').trim();
    if (!reason || reason.length > limits.reason) refuse(400, `请填写具体返工意见，最多 ${limits.reason} 字`);
    if (revisionsOf(task, piece).left === 0) refuse(409, '返工次数已用完，请验收通过或申请平台介入');
    return course.sendBack(task, piece, { reviewerId: call.user.id, reason, checks: checks?.map(({ values }) => values) });
  }

  /** A whole task, by the piece that it consists of. */
  const wholeIn = ({ path }: Call) => wholeOf(path.id('taskId'));
  function wholeOf(taskId: bigint): PieceOfTask {
    const task = taskOf(taskId);
    // Only the first piece is looked at, which relies on a whole delivery having exactly one.
    // Tasks with another claim strategy are refused here and have to go through the node
    // endpoints.
    const [piece] = task.pieces;
    return task.claimStrategy === 'whole_delivery' && piece ? { task, piece } : refuse(400, '此任务按节点履约，请从正式节点提交交付');
  }

  family(disputes).whenAsked('task', (user, body, reason, remark) => {
    if (reason.length < 10) refuse(400, '争议原因至少填写 10 个字');
    const nodeId = body.id('nodeId', null);
    // A node id wins over a task id. Without one, the task must be a whole delivery, or `wholeOf`
    // refuses.
    const work = nodeId ? nodeOf(nodeId) : wholeOf(body.id('taskId'));
    refuseFor(obstacleToDispute({ ...work, userId: user.id }));
    return course.dispute(work.task, work.piece, user.id, reason, remark);
  });

  const endpoints: Endpoints = {
    'GET node/:nodeId/delivery-sources': (call) => {
      const { task, piece } = nodeIn(call);
      const { id: userId } = call.user;
      // Both kinds are the user's own and are told apart by the type in the row. An upload that
      // has been posted in a conversation is missing here and can turn up among the shared files
      // instead.
      const own = [
        ...artifactsOf(userId).map((file) => materialRow('artifact', file)),
        ...uploadsFor(userId, piece).map((file) => materialRow('upload', file)),
      ];
      return {
        personalArtifacts: own,
        projectAttachments: sharedIn(task.id, userId).map((file) => materialRow('share', file)),
      };
    },

    'POST node/:nodeId/submit': (call) => {
      const { user, body, requestId: requestKey } = call;
      const node = nodeIn(call);
      const { task, piece } = node;
      refuseFor(obstacleToDelivery({ ...node, userId: user.id }));
      // The caller sends the number of versions it knows of: with two delivered it must send 2.
      // This catches a second submit from a page that was loaded before the last one.
      expectVersion(piece.deliveries.length, body.number('expectedSubmitVersion'));
      // One unusable file refuses the whole request, and nothing has been delivered by then.
      const chosen = body.records('materialReferences', []).map((material) => materialOf(user.id, node, material.id('id')));
      const evidence = body.records('evidenceItems', []).map(({ values }) => values);
      const note = body.text('versionNote', '');
      const agentRunId = body.id('agentRunId', undefined);
      if (chosen.length > limits.files || evidence.length > limits.evidence || note.length > limits.note) refuse(400, '交付内容超过限制');
      // The run must belong to this user and this piece and be completed. Another node's run does
      // not count.
      const isDone = nodeRunsOf(user.id, piece.id).some(({ id, status }) => id === agentRunId && status === 'completed');
      // Whoever has deleted the agent meanwhile delivers without it.
      const isBound = agentsOf(user.id).some(({ id }) => id === piece.owner?.agentId);
      // Needed only while the piece's owner still has the agent that the piece was taken with. A
      // piece without an agent is delivered without a run.
      if (isBound && !isDone) refuse(409, '请采用一次已完成的智能体执行结果');
      // `contentIn` can still refuse here, which is the last check before the delivery is made.
      const delivered = { content: contentIn(body, 'outputContent'), note, files: chosen, evidence, agentRunId, requestKey };
      const { version, id: deliveryReceiptId } = course.deliver(task, piece, delivered);
      return { taskId: task.id, nodeId: piece.id, submitVersion: version, deliveryReceiptId, requestKey };
    },

    'POST node/:nodeId/review': (call) => {
      const { user, body, requestId: requestKey } = call;
      const node = nodeIn(call);
      const { task, piece } = node;
      refuseFor(obstacleToReview({ ...node, userId: user.id }));
      expectVersion(piece.deliveries.length, body.number('expectedSubmitVersion'));
      const { acceptanceId } = found(piece.deliveries.at(-1), '没有正式交付版本');
      // Count and acceptance id must both fit the newest delivery, so the publisher judges the
      // version that was on the screen.
      if (body.id('expectedAcceptanceId') !== acceptanceId) refuse(409, '正式交付版本已变化，请刷新后重试');
      const checks = body.records('acceptanceChecks', []);
      // Any action other than `approve` is taken as sending back, which then needs a reason and a
      // revision left.
      const isApproval = body.text('action') === 'approve';
      if (isApproval && checks.some((check) => check.text('status') !== 'approved')) refuse(400, '所有验收项标记符合后才能通过');
      const review = isApproval
        ? course.accept(task, piece, { reviewerId: user.id, checks: checks.map(({ values }) => values) })
        : sendBack(call, node, checks);
      return { taskId: task.id, nodeId: piece.id, acceptanceId, reviewCommandId: review.id, reviewReceiptId: review.id, requestKey };
    },

    'GET node/:nodeId/delivery/:version/files/:index': (call) => {
      const { task, piece } = nodeIn(call);
      const { user, path } = call;
      if (!isPublisher(task, user.id) && !ownPieces(task, user.id).includes(piece)) refuse(403, '没有查看该文件的权限', 403);
      // Versions count from 1 and files from 0: version 1 with index 0 reads
      // `deliveries[0].files[0]`. Version 0 looks at index -1, finds nothing and ends in the 404.
      const file = piece.deliveries[path.number('version') - 1]?.files?.[path.number('index')];
      return file ? fileAnswer(file.bytes, 'application/octet-stream', file.name) : refuse(404, '交付文件不存在', 404);
    },

    'POST task/:taskId/whole-delivery/submit': (call) => {
      const whole = wholeIn(call);
      const { task, piece } = whole;
      refuseFor(obstacleToDelivery({ ...whole, userId: call.user.id }));
      expectVersion(piece.deliveries.length, call.body.number('expectedSubmitVersion'));
      // A whole delivery consists of text alone; files, evidence and runs are not read from the
      // body.
      const { acceptanceId, version } = course.deliver(task, piece, { content: contentIn(call.body, 'content') });
      return { taskId: task.id, acceptanceId, submitNo: version };
    },
    'POST task/:taskId/whole-delivery/review': (call) => {
      const whole = wholeIn(call);
      const { task, piece } = whole;
      refuseFor(obstacleToReview({ ...whole, userId: call.user.id }));
      expectVersion(piece.deliveries.length, call.body.number('expectedSubmitVersion'));
      const isApproval = call.body.text('action') === 'approve';
      if (isApproval) course.accept(task, piece, { reviewerId: call.user.id, reason: call.body.text('reason', '') });
      else sendBack(call, whole);
      // Built after the review has been carried out, so an approval can already show its
      // settlement. The settlement is undefined as long as the piece has none.
      return {
        taskId: task.id,
        acceptanceId: piece.deliveries.at(-1)?.acceptanceId,
        workflowState: isApproval ? 'accepted' : 'in_progress',
        settlement: wholeSettlementRow(whole),
      };
    },
    'GET task/:taskId/whole-delivery/settlement': (call) => {
      const whole = wholeIn(call);
      // The right is checked before the settlement is looked up, so outsiders don't learn whether
      // one exists.
      if (!takesPart(whole.task, call.user.id)) refuse(403, '无权查看该结算');
      return found(wholeSettlementRow(whole), '结算记录不存在');
    },
  };

  return { endpoints };
}
