import type { Call, Core, Endpoints } from '#local-service/core/family.ts';
import { refuse } from '#local-service/core/refusal.ts';
import { agents } from '#local-service/families/agents/agents.ts';
import { files } from '#local-service/families/files.ts';
import { isGoingOn, privateRuns, rowOf } from '#local-service/families/privateRuns.ts';
import type { Piece } from './records.ts';
import { obstacleToDelivery } from './rights.ts';
import { tasks } from './tasks.ts';

const runTime = 8_000;

/** What the owner of a node lets their agent do for it. The result counts once it is adopted in a delivery. */
export function agentRuns({ inDemo, family }: Core) {
  const { nodeIn } = family(tasks);
  const { agentsOf, readyAgentsOf } = family(agents);
  const { add, finish, nodeRunsOf } = family(privateRuns);
  const { store } = family(files);

  function ownNodeIn(call: Call) {
    const node = nodeIn(call);
    return node.piece.owner?.userId === call.user.id ? node : refuse(403, '当前账号不是此正式节点负责人');
  }

  const agentIn = (userId: bigint, { owner }: Piece) => agentsOf(userId).find(({ id }) => id === owner?.agentId);

  function workbenchOf({ task, piece }: ReturnType<typeof nodeIn>, userId: bigint) {
    const agent = agentIn(userId, piece);
    const runs = nodeRunsOf(userId, piece.id);
    return {
      nodeId: piece.id,
      // What one has made that was deleted since can still be adopted.
      bound: agent !== undefined || runs.some(({ status }) => status === 'completed'),
      runs: runs.map(rowOf),
      canDispatch: agent !== undefined && !runs.some(isGoingOn) && !obstacleToDelivery({ task, piece, userId }),
      agentName: agent?.displayName ?? runs[0]?.agentName,
      agentOnline: agent !== undefined && agent.hostedDevices.length > 0,
      hostedMachineNames: agent?.hostedDevices.map(({ machineName }) => machineName).join('、'),
    };
  }

  const endpoints: Endpoints = {
    'GET node/:nodeId/agent-runs': (call) => workbenchOf(ownNodeIn(call), call.user.id),
    'POST node/:nodeId/agent-runs': (call) => {
      const node = ownNodeIn(call);
      const { id: userId } = call.user;
      const { id: nodeId, title, output } = node.piece;
      const agent = agentIn(userId, node.piece);
      const note = call.body.text('note', '');
      if (note.length > 2_000) refuse(400, '补充说明最多2000字');
      if (!agent || !workbenchOf(node, userId).canDispatch) refuse(409, '当前节点不允许重新派发，请核对运行状态');
      if (!readyAgentsOf(userId).includes(agent)) refuse(409, '智能体已停用，请先在「我的智能体」启用');

      const run = add(userId, { nodeId, agentId: agent.id, instruction: [title, output, note].filter(Boolean).join('\n') });
      inDemo(runTime / 4, () => {
        if (isGoingOn(run)) run.status = 'running';
      });
      inDemo(runTime, () => {
        const bytes = new TextEncoder().encode(`# ${title}\n\n${output}\n`);
        const result = store(userId, { name: `${title}.md`, mimeType: 'text/markdown', bytes });
        finish(userId, run.id, `「${title}」已完成：${output}。`, [result]);
      });
      return rowOf(run);
    },
  };
  return { endpoints };
}
