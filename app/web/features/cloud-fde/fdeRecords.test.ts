import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { fdeApi } from './fdeApi.ts';
import { createFdeCaseRecord } from './fdeRecord.ts';

test.each([
  ['as JSON text', '{"plan":"统一列名","servicePoints":4900}', { plan: '统一列名', servicePoints: 4900, executionPoints: 0 }],
  ['as an object', { plan: '统一列名', servicePoints: '4900' }, { plan: '统一列名', servicePoints: 4900 }],
  ['damaged', '{"plan":', undefined],
  ['absent', null, undefined],
])('a plan that comes %s is read', async (_how, quote_json, quote) => {
  serve(() => json({ code: 0, data: { id: '9007199254740993001', version: '3', isOwner: 1, quote_json } }));
  const seen = await fdeApi.getCase('5');
  expect(seen).toMatchObject({ id: '9007199254740993001', version: 3, isOwner: true, isProvider: false, isRefundPending: false });
  if (quote) expect(seen.quote).toMatchObject(quote);
  else expect(seen.quote).toBeUndefined();
});

test('a copy that lags behind does not take a case back, and only a reading that was asked for tells that it failed', async () => {
  const answers: (object | undefined)[] = [
    { version: 3, title: '甲' },
    { version: 2, title: '旧' },
    undefined,
    undefined,
    { version: 3, title: '乙' },
  ];
  serve(() => {
    const data = answers.shift();
    if (!data) throw new TypeError('Failed to fetch');
    return json({ code: 0, data });
  });
  const record = createFdeCaseRecord('5');
  const seen = () => [record.getState().data?.title, record.getState().readError !== ''];
  await record.refresh();
  for (const expected of [
    ['甲', false],
    ['甲', false],
  ]) {
    await record.follow();
    expect(seen()).toEqual(expected);
  }
  await record.refresh();
  expect(seen()).toEqual(['甲', true]);
  await record.follow();
  expect(seen()).toEqual(['乙', false]);
});
