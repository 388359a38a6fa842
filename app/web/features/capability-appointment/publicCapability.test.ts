/*
 * Checks how the answers of the service become one `PublicCapability`, and which offer is then
 * picked from it. The first test goes through `readPublicCapability` with a served answer for each
 * path; the others hand rows straight to `toPublicCapability` or `priceUnitLabel`, so they need no
 * service.
 */
import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { offerOf, priceUnitLabel, readPublicCapability, toPublicCapability } from './publicCapability.ts';

test('packages that the answer leaves out are read apart; without any the card itself is the offer', async () => {
  const answers: Record<string, unknown> = {
    '1/public': { servicePackages: [{ id: 5 }] },
    '2/public': { servicePackages: [], capability: { referencePrice: '80', priceUnit: '单' } },
    'public/2/packages': null,
    '3/public': null,
  };
  // The greedy pattern cuts everything up to the last `/capability/`, which leaves keys such as
  // `1/public`. A path without an entry answers with no data.
  const calls = serve(({ path }) => json({ code: 0, data: answers[path.replace(/.*\/capability\//, '')] }));
  expect((await readPublicCapability('1'))?.offers).toMatchObject([{ id: '5' }]);
  // The packages came with the detail, so a second request would be a waste.
  expect(calls).toHaveLength(1);
  const bare = await readPublicCapability('2');
  // The empty id marks an offer that is no package; its price and unit come from the card.
  expect(bare?.offers).toMatchObject([{ id: '', priceUnit: '单', deliveryDays: '', revisions: '', terms: { price: '80' } }]);
  expect(await readPublicCapability('3')).toBeUndefined();
});

// An unknown id and an empty one both fall back to the first package, 31.
test.each([
  ['32', '32'],
  ['99', '31'],
  ['', '31'],
])('asked for package "%s" it offers %s', (asked, id) => {
  expect(offerOf(toPublicCapability('9', {}, [{ id: '31' }, { id: '32' }]), asked).id).toBe(id);
});

// Only an explicit `false` closes a capability, so `{}` is open. The flag on the card beats the
// one beside it, and a blank reason gives way to the next.
test.each([
  [{}, ''],
  [{ capability: { bookable: true }, bookable: false }, ''],
  [{ bookable: false }, '服务方完善条款后可预约'],
  [{ capability: { bookable: false, bookableReason: ' ' }, bookableReason: '本周已约满' }, '本周已约满'],
])('%j is closed because of "%s"', (answer, reason) => {
  expect(toPublicCapability('9', answer, []).closedReason).toBe(reason);
});

// An empty name stops the search and gives the general label, while null lets the nickname
// through.
test.each([
  [{ publisherName: '', nickName: '陈屿' }, '已认证服务者'],
  [{ publisherName: null, nickName: ' 陈屿 ' }, '陈屿'],
])('the provider %j is called %s', (publisher, name) => {
  expect(toPublicCapability('9', { publisher }, []).provider.name).toBe(name);
});

test.each([
  { capability: { publisherAvatar: '/7.png' }, publisher: { publisherAvatar: null } },
  { publisher: { publisherAvatar: '/7.png' } },
])('the face of the provider is found in %j', (answer) => expect(toPublicCapability('9', answer, []).provider.avatar).toBe('/7.png'));

test('nothing that was promised reads as nothing, and counts are whole', () => {
  const { offers, reputation, deliveredCount, viewCount } = toPublicCapability(
    '9',
    { stats: { deliveredCount: 'abc' }, publisher: { reputation: { violationCount: 2.6, terminationCount: -1, disputeLostCount: 'x' } } },
    [{ deliveryDays: 0, revisionCount: 0 }],
  );
  expect(offers).toMatchObject([{ deliveryDays: '', revisions: '0' }]);
  // 2.6 is rounded to 3, while -1 and text count as 0. An unreadable delivered count stays
  // undefined, unlike the missing view count, which becomes 0.
  expect([reputation?.breaches, deliveredCount, viewCount]).toEqual([[3, 0, 0], undefined, 0]);
  expect(['package', '单', ''].map(priceUnitLabel)).toEqual(['按服务包', '按单', '按次结算']);
});
