import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { serviceOrderApi, serviceOrderCaseApi, serviceOrderRevisionApi } from './serviceOrderApi.ts';
import { downloadCaseEvidenceFile } from './serviceOrderFiles.ts';
import { serviceCaseEvidencePath, serviceDeliveryFilePath, validOrderId } from './serviceOrderIds.ts';
import {
  normalizeCaseEvidence,
  normalizeServiceOrderCases,
  normalizeServiceOrderRevisions,
  toDeliveries,
  toExecutions,
  toReceipt,
  toServiceOrder,
} from './serviceOrderRecords.ts';
import {
  caseActionAllowed,
  executionAction,
  revisionAction,
  revisionDeliveryGate,
  revisionReceiptValid,
  serviceCaseReceiptMatches,
} from './serviceOrderRules.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '1001' }));

test('an id that cannot be right is never asked for', async () => {
  const calls = serve(() => json({ code: 0 }));
  for (const id of ['042', '0', '4.2', '7/../8']) await expect(serviceOrderApi.detail(id)).rejects.toThrow('订单编号无效');
  await expect(serviceOrderRevisionApi.read('99999999999999999999')).rejects.toThrow('修订编号超出范围');
  expect(() => validOrderId(2 ** 53 + 2)).toThrow('订单编号精度异常');
  expect(() => serviceCaseEvidencePath('1', '2', 10)).toThrow('证据文件索引无效');
  expect(() => serviceDeliveryFilePath('x', 0, 0)).toThrow('交付文件版本无效');
  expect(calls).toEqual([]);
});

const revision = (round: number, fields: object = {}) => ({
  revisionId: `60${round}`,
  round,
  deliveryVersion: round,
  deliveryId: `50${round}`,
  instruction: '请补充',
  status: 'delivered',
  executionId: `30${round}`,
  ...fields,
});
const quota = (included: number | null, used: number, remaining: number | null) => ({
  includedRevisions: included,
  usedRevisions: used,
  remainingRevisions: remaining,
});
const requested = { status: 'requested', executionId: null };

test.each([
  ['', quota(null, 0, null), []],
  ['', quota(3, 2, 1), [revision(1), revision(2, requested)]],
  ['修订额度未确认', quota(null, 1, null), [revision(1)]],
  ['修订额度未确认', quota(3, 1, 1), [revision(1)]],
  ['修订次数与历史不一致', quota(3, 2, 1), [revision(1)]],
  ['修订轮次状态矛盾', quota(3, 2, 1), [revision(1), revision(3)]],
  ['修订轮次状态矛盾', quota(3, 2, 1), [revision(1, { status: 'started' }), revision(2, requested)]],
  ['修订执行关联未确认', quota(3, 1, 2), [revision(1, { status: 'requested' })]],
  ['修订记录无效', quota(3, 1, 2), [revision(1, { instruction: ' ' })]],
  ['修订记录重复', quota(3, 2, 1), [revision(1), revision(1)]],
  ['修订记录暂不可用', quota(3, 0, 3), undefined],
])('revisions are refused with "%s" for %j', (fault, counts, list) => {
  const read = () => normalizeServiceOrderRevisions({ revisionAvailable: true, ...counts, list });
  if (fault) expect(read).toThrow(fault);
  else expect(read().list.map(({ round }) => round)).toEqual(list?.map(({ round }) => round).reverse());
});

const dispute = {
  caseId: '801',
  type: 'dispute',
  status: 'open',
  reason: '交付不符',
  deliveryVersion: 1,
  deliveryId: '501',
  actorUserId: '1001',
};

test.each([
  ['', [dispute], []],
  ['申请记录格式无效', [{ ...dispute, reason: '不符合' }], []],
  ['申请记录格式无效', [{ ...dispute, deliveryVersion: 0 }], []],
  ['申请记录状态矛盾', [dispute, { ...dispute, caseId: '802' }], []],
  ['申请事件记录无效', [dispute], [{ caseId: '9', type: 'opened', reason: '', actorUserId: '1001' }]],
  ['申请记录未确认', undefined, []],
])('cases are refused with "%s" for %j and %j', (fault, list, events) => {
  const read = () => normalizeServiceOrderCases({ caseAvailable: true, list, events });
  if (fault) expect(read).toThrow(fault);
  else expect(read().list).toHaveLength(1);
});

const mebibytes = 1024 * 1024;
const evidenceFile = (index: number, fields: object = {}) => ({
  index,
  name: '交付.zip',
  mimeType: 'application/zip',
  byteSize: 3,
  sha256: '039058c6f2c0cb492c533b0a4d14ef77cc0f78abccced5287d84a1a2011cfb81',
  downloadPath: `/app-api/vizid/app/aiagent/service-order/7001/case/801/evidence/files/${index}`,
  ...fields,
});
const [ofCase] = normalizeServiceOrderCases({ caseAvailable: true, list: [dispute], events: [] }).list;
const evidenceOf = (files: readonly object[], fields: object = {}) => {
  if (!ofCase) throw new Error('no case');
  return normalizeCaseEvidence({ ...dispute, serviceOrderId: '7001', summary: '', files, ...fields }, '7001', ofCase);
};

test.each([
  ['冻结文件信息无效', [evidenceFile(0, { name: '../a' })]],
  ['冻结文件信息无效', [evidenceFile(0, { byteSize: 20 * mebibytes + 1 })]],
  ['冻结文件信息无效', [evidenceFile(0, { downloadPath: 'https://else.example/' })]],
  ['证据文件总量无效', [0, 1, 2].map((index) => evidenceFile(index, { byteSize: 20 * mebibytes }))],
  ['案件证据与申请绑定不一致', Array.from({ length: 11 }, (_, index) => evidenceFile(index))],
])('frozen evidence is refused with %s', (fault, files) => {
  expect(() => evidenceOf(files)).toThrow(fault);
});

test('evidence of another case is refused, and a file is only what was frozen', async () => {
  expect(() => evidenceOf([], { caseId: '802' })).toThrow('案件证据与申请绑定不一致');
  const [file] = evidenceOf([evidenceFile(0)]).files;
  if (!file) throw new Error('no file');
  const signal = new AbortController().signal;
  const download = (bytes: string, type = 'application/octet-stream; x=1') => {
    serve(() => new Response(bytes, { headers: { 'content-type': type, 'content-disposition': 'attachment; filename=a' } }));
    return downloadCaseEvidenceFile('7001', '801', file, signal);
  };
  expect((await download('\u0001\u0002\u0003')).size).toBe(3);
  await expect(download('\u0001\u0002\u0004')).rejects.toThrow('证据文件完整性校验失败');
  await expect(download('\u0001\u0002')).rejects.toThrow('证据文件大小校验失败');
  await expect(download('\u0001\u0002\u0003', 'text/html')).rejects.toThrow('证据文件响应无效');
  serve(() => Promise.reject(new TypeError('Failed to fetch')));
  await expect(downloadCaseEvidenceFile('7001', '801', file, signal)).rejects.toThrow('网络连接失败，请检查网络后重试');
});

const order = toServiceOrder({
  id: '7001',
  version: 12,
  status: 'paid',
  paymentVerified: true,
  buyerUserId: '1001',
  sellerUserId: '1002',
  refundStatus: 'none',
  disputeStatus: 'none',
  settlementStatus: 'none',
});
const runs = (...list: object[]) => toExecutions({ serviceOrderId: '7001', executionAvailable: true, list });
const delivered = toDeliveries({
  serviceOrderId: '7001',
  orderVersion: 12,
  latestDeliveryVersion: 1,
  deliveryAvailable: true,
  list: [{ deliveryId: '501', deliveryVersion: 1, status: 'submitted' }],
});
const revisions = (left: number, ...list: object[]) =>
  normalizeServiceOrderRevisions({ revisionAvailable: true, ...quota(list.length + left, list.length, left), list });

test('an order whose history is missing does not look as if nobody had begun', () => {
  expect(() => toExecutions({ serviceOrderId: '7001', executionAvailable: true })).toThrow('执行记录暂不可用，请重试');
  expect(() => toDeliveries({ serviceOrderId: '7001', deliveryAvailable: true })).toThrow('交付记录暂不可用，请重试');
});

test('a run begins once, and a failed one is repeated up to three times by its seller', () => {
  expect([executionAction(order, runs(), '1002'), executionAction(order, runs(), '1001'), executionAction(order, runs(), '9')]).toEqual([
    'start',
    'invoke',
    undefined,
  ]);
  const failed = (technicalAttempt: number) => runs({ executionId: '301', attempt: 1, technicalAttempt, status: 'failed' });
  expect([
    executionAction(order, failed(2), '1002'),
    executionAction(order, failed(3), '1002'),
    executionAction(order, failed(1), '1001'),
  ]).toEqual(['retry', undefined, undefined]);
});

test('a revision is asked for while some are left and nothing runs, and only its own result is delivered', () => {
  const ready = runs({ executionId: '301', attempt: 1, status: 'result_ready' });
  const running = runs({ executionId: '301', attempt: 1, status: 'running' });
  const action = (executions: typeof ready, left: number) =>
    revisionAction({ order, deliveries: delivered, executions }, revisions(left), '1001');
  expect([action(ready, 1), action(ready, 0), action(running, 1)]).toEqual(['request', undefined, undefined]);
  const open = revisions(1, revision(1, requested));
  expect(revisionAction({ order, deliveries: delivered, executions: ready }, open, '1002')).toBe('start');
  expect(revisionDeliveryGate(open, ready)).toEqual({ accept: false, submit: false });
  expect(revisionDeliveryGate(revisions(1, revision(1, { status: 'started' })), ready)).toEqual({ accept: false, submit: true });
});

test('a dispute waits for the end of a run, unless the revision has stalled and the buyer asks', () => {
  const executions = runs({ executionId: '301', attempt: 1, status: 'running' });
  const cases = (stalledRevisionDispute: boolean) =>
    normalizeServiceOrderCases({ caseAvailable: true, stalledRevisionDispute, list: [], events: [] });
  const allowed = (isStalled: boolean, viewerId: string) =>
    caseActionAllowed({ order, deliveries: delivered, executions }, cases(isStalled), viewerId, 'dispute');
  expect([allowed(false, '1001'), allowed(true, '1001'), allowed(true, '1002')]).toEqual([false, true, false]);
});

test('a receipt counts only for the write that it answers', async () => {
  const opened = { caseId: '801', type: 'dispute', status: 'open', orderVersion: 13, refunded: false, settled: false };
  serve(() => json({ code: 0, data: opened }));
  const receipt = await serviceOrderCaseApi.create('7001', {});
  expect(serviceCaseReceiptMatches(receipt, 12, 'dispute')).toBe(true);
  expect(serviceCaseReceiptMatches(receipt, 13, 'dispute')).toBe(false);
  expect(serviceCaseReceiptMatches(receipt, 12, 'dispute', '801')).toBe(false);
  const started = {
    revisionId: '601',
    executionId: '302',
    status: 'queued',
    attempt: 2,
    technicalAttempt: 1,
    orderVersion: 13,
    charged: false,
  };
  const sent = { expectedVersion: 12, revisionId: '601', attempt: 2 };
  expect(revisionReceiptValid(toReceipt(started), sent)).toBe(true);
  expect(revisionReceiptValid(toReceipt({ ...started, charged: true }), sent)).toBe(false);
});
