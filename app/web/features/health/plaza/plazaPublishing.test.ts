import { expect, test, vi } from 'vitest';
import { RequestError } from '#web/shared/api/requestError.ts';
import { isUnpublished, newPublication } from './plazaPublishing.ts';

const publication = newPublication({ templateCode: 'walk', toneCode: 'steady' }, 3);
const failed = (code?: number) => new RequestError('未成功', code ? { code, httpStatus: 200 } : {});

test.each([
  ['refused', failed(422), 3, true],
  ['refused, while another device published something', failed(422), 4, true],
  ['turned away at the door', failed(429), 3, true],
  ['turned away at the door, though an earlier attempt came through', failed(429), 4, false],
  ['not confirmed by the user', failed(461), 3, true],
  ['lost to a fault before it was public', failed(500), 3, true],
  ['lost to a fault after it was public', failed(500), 4, false],
])('a publication that was %s', async (_name, failure, ownTotal, isOver) => {
  expect(await isUnpublished(publication, failure, async () => ownTotal)).toBe(isOver);
});

test.each([[failed()], [failed(401)], [failed(408)], [failed(504)]])('%o leaves open what is still on its way', async (failure) => {
  const readOwnTotal = vi.fn(async () => 3);
  expect(await isUnpublished(publication, failure, readOwnTotal)).toBe(false);
  expect(readOwnTotal).not.toHaveBeenCalled();
});
