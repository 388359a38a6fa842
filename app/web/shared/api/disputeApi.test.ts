import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { disputeApi } from './disputeApi.ts';

test('the service names a new dispute by its bare id or in a record, or has opened none that one knows of', async () => {
  const answers = [{ disputeId: ' ', id: 12 }, 12, '13', null, {}];
  serve((_call, count) => json({ code: 0, data: answers[count - 1] }));
  const ids = [];
  for (const _answer of answers) ids.push(await disputeApi.createDispute({}, 'r').catch((failure) => failure.code ?? 'unconfirmed'));
  expect(ids).toEqual(['12', '12', '13', 'unconfirmed', 'unconfirmed']);
});
