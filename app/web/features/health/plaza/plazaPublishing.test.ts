import { expect, test } from 'vitest';
import { healthApi } from '#web/features/health/healthApi.ts';
import { json, serve } from '#web/testService.ts';
import { revokeSummary } from './plazaPublishing.ts';

const row = { summaryId: 9, publishStatus: 'published' };
const other = { ...row, summaryId: 8 };

test.each([
  ['is no longer there', { list: [other], total: 1 }, true],
  ['is revoked', { list: [other, { ...row, publishStatus: 'revoked' }], total: 30 }, true],
  ['is still public', { list: [row], total: 1 }, false],
  ['may stand on a further page', { list: [other], total: 30 }, false],
])('a revocation without an answer, after which the summary %s', async (_name, own, isDone) => {
  serve(({ method }) => {
    if (method === 'DELETE') throw new TypeError('Failed to fetch');
    return json({ code: 0, data: own });
  });
  const told = revokeSummary('9', healthApi.myPlazaSummaries);
  await (isDone ? expect(told).resolves.toContain('已撤回') : expect(told).rejects.toThrow());
});
