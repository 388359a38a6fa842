import { expect, test } from 'vitest';
import { createBlankTaskPublishNode } from '#web/features/task-publish/taskDraft.ts';
import { filledDraft } from '#web/features/task-publish/testPublish.ts';
import { unkeptWords } from './nodeEdits.ts';

test('of a node that is gone nothing is told where its texts were only emptied', () => {
  const before = { ...createBlankTaskPublishNode(1), expectedOutput: '译文', acceptanceCriteria: '抽检', nodeTitle: '翻译' };
  const emptied = { ...before, expectedOutput: '', acceptanceCriteria: '' };
  const wordsFor = (typed: typeof before) => unkeptWords({ ...filledDraft, nodeEdits: { n1: { before, typed } } });
  expect([wordsFor(emptied), wordsFor({ ...emptied, nodeTitle: '校对' })]).toEqual(['', '校对']);
});
