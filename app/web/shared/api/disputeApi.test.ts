import { expect, test } from 'vitest';
import { disputeIdOf } from './disputeApi.ts';

test('the service names a new dispute by its bare id or in a record', () => {
  expect([{ disputeId: ' ', id: 12 }, 12, '13', null].map(disputeIdOf)).toEqual(['12', '12', '13', '']);
});
