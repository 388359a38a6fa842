import { expect, test } from 'vitest';
import { belongsToChat, viewAddress } from './publishRoutes.ts';

test.each([
  ['?resumeTaskId=3&ui=1&node=4', undefined, '/tasks/publish/plan?ui=1'],
  ['?ui=1', '?node=5', '/tasks/publish/plan?node=5&ui=1'],
  ['', '?node=5', '/tasks/publish/plan?node=5'],
  ['?node=4', undefined, '/tasks/publish/plan'],
])('from %s the next view is reached with %s as %s', (search, suffix, address) => {
  expect(viewAddress('plan', search, suffix)).toBe(address);
});

const talkedOver = { publishMethod: 'chat', serverSessionId: '5', serverTaskId: '20' } as const;

test.each([
  ['plan', '', {}, true],
  ['review', '?taskId=20&resumeTaskId=3', {}, true],
  ['node', '?resumeTaskId=3', {}, false],
  ['plan', '', { publishMethod: 'regular' }, false],
  ['plan', '', { serverSessionId: '' }, false],
  ['materials', '', {}, false],
] as const)('%s%s of a draft with %o belongs to the talk: %s', (view, search, fields, belongs) => {
  expect(belongsToChat(view, search, { ...talkedOver, ...fields })).toBe(belongs);
});
