import { expect, test } from 'vitest';
import { isArchivedProject, ownerDraftStage } from '#web/features/task-lifecycle/taskRules.ts';
import { toTaskDetail, toTaskDetailNode } from './taskRecords.ts';
import { claimStrategyOf, nodeTypeOf } from './taskStates.ts';

test('a task is read whatever the service leaves out or writes as text', () => {
  const empty = toTaskDetail({});
  expect(empty).toMatchObject({
    taskId: '',
    title: '',
    poolClaimable: false,
    nodeCount: undefined,
    nodes: [],
    claimRelease: { scope: '' },
  });

  const task = toTaskDetail({
    id: '9007199254740993001',
    taskWorkflowState: ' IN_PROGRESS ',
    nodeCount: '3',
    poolClaimable: 1,
    latestReview: { reviewRemark: '写明数量' },
    decomposeDraftNodes: [{ appNodeId: 0, seq: 2, settled: false, settlementStatus: 1 }],
  });
  expect(task).toMatchObject({
    taskId: '9007199254740993001',
    taskWorkflowState: 'in_progress',
    nodeCount: 3,
    poolClaimable: true,
    rejectReason: '写明数量',
    decomposeDraftNodes: [{ appNodeId: '', seq: 2, settlement: { settlementStatus: 1 } }],
  });
});

test('a node that was stored is read as it was', () => {
  const node = toTaskDetailNode({ appNodeId: 8, title: '校对', dependsOn: ['翻译'], requiresAgent: true, settlementState: 'failed' });
  expect(toTaskDetailNode(JSON.parse(JSON.stringify(node)))).toEqual(node);
});

test.each([
  [{}, 10],
  [{ reputationPenalty: '15' }, 15],
  [{ reputationPenalty: 0 }, 0],
  [{ reputationPenalty: -5 }, 0],
  [{ reputationPenalty: '不扣分' }, 0],
])('giving up %j costs %i points', (claimRelease, points) => {
  expect(toTaskDetail({ claimRelease }).claimRelease.reputationPenalty).toBe(points);
});

test('words of the service are known in any letter case and with blanks', () => {
  expect([' WHOLE_TASK ', undefined, 'other'].map(claimStrategyOf)).toEqual(['whole_task', 'by_node', 'by_node']);
  expect(['人机协作', 'AI_AGENT', '人工', '', 'x'].map((text) => nodeTypeOf(text, 'human'))).toEqual([
    'human_ai',
    'ai',
    'human',
    'human',
    'human',
  ]);
  expect([isArchivedProject('private_project', 'internal_completed'), isArchivedProject('market', 'internal_completed')]).toEqual([
    true,
    false,
  ]);
  expect([ownerDraftStage('pending_publish_review', 3), ownerDraftStage('draft', 3), ownerDraftStage('draft', 0)]).toEqual([
    'reviewing',
    'rejected',
    'draft',
  ]);
});
