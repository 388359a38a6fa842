import { expect, test } from 'vitest';
import { outcomeOf } from '#web/shared/commands/failure.ts';
import { json, serve } from '#web/testService.ts';
import { healthApi, keepLargeIntegersAsText } from './healthApi.ts';

test.each([
  ['{"id":9223372036854775807,"list":[12345678901234567890,5]}', { id: '9223372036854775807', list: ['12345678901234567890', 5] }],
  ['[9007199254740991,-9007199254740991,-9007199254740993]', [9007199254740991, -9007199254740991, '-9007199254740993']],
  [String.raw`{"12345678901234567890":"a \" 12345678901234567890 \\"}`, { '12345678901234567890': 'a " 12345678901234567890 \\' }],
  ['[1.5,1e30,-2E-3]', [1.5, 1e30, -0.002]],
])('%s keeps its digits', (body, read) => {
  expect(keepLargeIntegersAsText(body)).toEqual(read);
});

test('an id that cannot be one fails the call before anything is sent', async () => {
  const calls = serve(() => json({ code: 0, data: {} }));
  for (const id of ['0', '-5', '012', '1.0', '9223372036854775808', '10000000000000000000']) {
    await expect(healthApi.unbindDevice(id)).rejects.toThrow('无效业务标识');
  }
  expect(calls).toHaveLength(0);
  await healthApi.unbindDevice('9223372036854775807');
  expect(calls).toMatchObject([{ path: '/app-api/vizid/app/iot/device/9223372036854775807/unbind', body: '{}' }]);
});

test.each([
  ['an empty answer', ''],
  ['the page of a proxy', '<html>403</html>'],
])('%s leaves open what became of a write', async (_name, body) => {
  serve(() => json(body, body ? 403 : 200));
  const failure = await healthApi.deleteEmergencyContact('5').catch((reason: unknown) => reason);
  expect(failure).toMatchObject({ message: '网络连接失败，请检查网络后重试', code: undefined });
  expect(outcomeOf(failure)).toBe('unconfirmed');
});

test('a check-in names long ids exactly, and itself', async () => {
  const calls = serve(() => json('{"code":0,"data":{"reportId":9007199254740993}}'));
  const body = { planId: '7', planItemIds: ['8', '9007199254740993'], checkinKind: 'daily', moodScore: 3, activities: [] } as const;
  expect(await healthApi.submitCheckin(body, 'r1')).toBe('9007199254740993');
  expect(JSON.parse(calls[0]?.body ?? '')).toMatchObject({ planId: 7, planItemIds: [8, '9007199254740993'] });
  expect(calls[0]?.headers.get('X-Request-Id')).toBe('r1');
});

test('only what was measured, and only an exact consent, is taken from a wearable', async () => {
  serve(({ path }) =>
    json({
      code: 0,
      data: path.endsWith('/latest')
        ? { telemetry: { heartRate: 72, bloodOxygen: ' ', stepCount: -1, sleepTotal: '420' } }
        : { rows: [{ id: 1, consentGranted: '1', deviceOnline: 1 }] },
    }),
  );
  expect(await healthApi.deviceTelemetry('1')).toEqual({
    ...{ heartRate: 72, bloodOxygen: undefined, stepCount: undefined, sleepTotal: 420 },
    receivedAt: '',
  });
  expect(await healthApi.devicePage()).toMatchObject({ list: [{ id: '1', consentGranted: false, deviceOnline: undefined }] });
});
