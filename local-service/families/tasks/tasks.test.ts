/*
 * Each test runs against its own freshly opened local service, with three demo users signed in to
 * it before the test starts. The tests set the scene by changing `service.state` directly or by
 * calling `service.control`, then read the outcome through the endpoints as one of the three
 * users. The variables `service`, `lin`, `chen` and `wang` are shared by the tests and replaced
 * before each one, so what one test changes does not reach the next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { type LocalService, openLocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';
import { demoTasks } from './demo/stories.ts';
import type { Stage } from './records.ts';

const { linMu, chenYu, wangLan } = demoUsers;

let service: LocalService;
let lin: Awaited<ReturnType<typeof signIn>>;
let chen: typeof lin;
let wang: typeof lin;
beforeEach(async () => {
  service = await openLocalService();
  // Promise.all keeps the order of its input, so the users listed here must stand in the same
  // order as the names on the left. The cast is needed because `map` gives an array of unknown
  // length, not a tuple of three.
  [lin, chen, wang] = (await Promise.all([linMu, chenYu, wangLan].map((user) => signIn(service, user)))) as [
    typeof lin,
    typeof lin,
    typeof lin,
  ];
});
afterEach(() => service.close());

const gone = '任务不存在';
const atGates = '任务尚未审核通过或支付发布';
const closed = '任务已关闭，请查看本人历史详情';
const unlisted = '任务当前未上架，暂不可查看市场详情';

// The last three texts of a row are the messages expected by lin, chen and wang, in that order. An
// empty text means that the task is shown.
test.each<[state: string, change: { stage?: Stage; listed?: boolean }, publisher: string, taker: string, stranger: string]>([
  ['a published task', {}, '', '', ''],
  ['a draft', { stage: 'draft' }, '任务还没创建完成', gone, gone],
  ['an unpaid task', { stage: 'pending_escrow' }, atGates, atGates, atGates],
  ['an unlisted task', { listed: false }, '', unlisted, unlisted],
  ['a closed task', { stage: 'closed' }, '', closed, closed],
])('the market shows %s to those for whom it is there', async (_state, change, ...texts) => {
  const { id } = demoTasks.copywriting;
  // The change is written into the live record. If the task were not found, it would land in a
  // throwaway object and the rows that expect a refusal would fail.
  Object.assign(service.state.tasks.tasks.find((task) => task.id === id) ?? {}, change);
  const read = (path: string) => Promise.all([lin, chen, wang].map((ask) => ask(`GET ${path}`)));
  expect((await read(`pool/task/${id}/task-detail`)).map(({ msg }) => msg)).toEqual(texts);
  // The detail of one's own task does not depend on the market: the first two read it in every
  // row, even when it is closed, and the third gets 403 even when it is published.
  expect((await read(`task/${id}/detail`)).map(({ code }) => code)).toEqual([0, 0, 403]);
});

test('a task that ends early gives back what nobody has earned, and its group says so at once', async () => {
  const { control, state } = service;
  const { id } = demoTasks.copywriting;
  // Asks for the inbox anew at each call, so that the group is seen as it stands before and after
  // the closing.
  const group = async () => {
    const { list } = (await lin('GET im/inbox')).data as { list: readonly { businessContext?: { businessId: number } }[] };
    // The inbox gives the business id as a number while the task has a bigint, hence the
    // conversion; strict equality between the two types would be false.
    return list.find(({ businessContext }) => businessContext?.businessId === Number(id));
  };
  expect(await group()).toMatchObject({ readOnly: false, businessContext: { businessStatus: '履约中' } });

  // This is the order object that the service itself holds, so the amounts checked below are those
  // after the refund, although it was looked up before the closing.
  const order = state.payments.orders.get(state.tasks.tasks.find((task) => task.id === id)?.orderId ?? 0n);
  control.tasks.close(id);
  control.payments.refundArrives(order?.id ?? 0n);
  // The two parts make up the whole: 160,000 settled and 270,000 refunded are the 430,000 cents of
  // the order.
  expect(order).toMatchObject({ cents: 430_000n, settled: 160_000n, refunded: 270_000n });
  expect(await group()).toMatchObject({ readOnly: true, businessContext: { businessStatus: '已关闭' } });
});

test('a private project is there for those who joined it', async () => {
  const { id, title } = demoTasks.elderCare;
  const read = () => lin(`GET pool/task/${id}/task-detail`);
  expect(await read()).toMatchObject({ code: 404 });
  await lin(`POST task/${id}/invitations/accept`);
  expect(await read()).toMatchObject({
    data: {
      title,
      poolClaimable: false,
      decomposeDraftNodes: [{ nodeClaimable: false }, { nodeClaimable: false }, { singleNodeClaimable: true }],
    },
  });
  expect(await read()).not.toHaveProperty('data.rewardAmount');
  // A live record again: the two later checks of `owner` see the claim and the release without
  // another lookup.
  const node = service.state.tasks.tasks.find((task) => task.id === id)?.pieces.at(-1);
  service.control.claims.claim(linMu.id, id, node?.id);
  expect(node?.owner?.userId).toBe(linMu.id);
  // Whoever leaves takes no work along.
  await lin(`POST task/${id}/invitations/leave`);
  expect(await read()).toMatchObject({ code: 404 });
  expect(node?.owner).toBeUndefined();
  // Closing comes last, because the checks before it need a project that can still be joined and
  // left.
  service.control.tasks.close(id);
  expect(await chen(`POST task/${id}/invitations/accept`)).toMatchObject({ code: 409 });
});

test('the market is searched, filtered, sorted and paged', async () => {
  interface Page {
    readonly list: readonly {
      readonly taskId: bigint;
      readonly title: string;
      readonly rewardAmount: number;
      readonly categoryCode: string;
    }[];
    readonly total: number;
  }
  const read = async (query: string) => (await lin(`GET pool/task/page?pageSize=4&${query}`)).data as Page;
  const query = 'keyword=小程序&categoryCode=software&nodeType=human&acceptanceComplexity=high&sort=reward_desc';
  // Two pages of four rows are fetched with the same query, which gives the eight rows checked
  // below.
  const pages = await Promise.all([1, 2].map((pageNo) => read(`${query}&pageNo=${pageNo}`)));
  const rows = pages.flatMap(({ list }) => list);

  expect(rows.map(({ title }) => title)).toEqual(Array(8).fill(expect.stringContaining('小程序')));
  // Eight different ids show that the second page does not repeat rows of the first.
  expect(new Set(rows.map(({ taskId }) => taskId)).size).toBe(8);
  // `map` makes a new array before `sort` reorders it in place, so the received order is compared
  // with a sorted copy and not with itself.
  expect(rows.map(({ rewardAmount }) => rewardAmount)).toEqual(
    rows.map(({ rewardAmount }) => rewardAmount).sort((one, other) => other - one),
  );
  expect(new Set(rows.map(({ categoryCode }) => categoryCode))).toEqual(new Set(['software']));
  // `total` counts the matches beyond the page: it exceeds 100 here although a page holds four.
  expect((await read('')).total).toBeGreaterThan(100);
});

test("a task's card reaches a friend once, however often it is sent", async () => {
  const { id, title } = demoTasks.brandBook;
  const { data } = await lin(`POST im/friend/${wangLan.id}/conversation`, {});
  const conversation = `im/conversation/${(data as { conversationId: bigint }).conversationId}`;
  // Both posts carry the same `clientMessageId`, which marks the second as a repeat of the first.
  const card = { cardType: 'task', entityId: String(id), clientMessageId: 'card-1' };
  await lin(`POST ${conversation}/business-card`, card);
  await lin(`POST ${conversation}/business-card`, card);

  const { list } = (await wang(`GET ${conversation}/messages/sync?limit=100`)).data as { list: { businessCard?: object }[] };
  // Matching against an array also checks its length, so a second card would fail the test.
  expect(list.filter(({ businessCard }) => businessCard)).toMatchObject([{ businessCard: { cardType: 'task', entityId: id, title } }]);
});
