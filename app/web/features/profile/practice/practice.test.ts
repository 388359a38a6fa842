/*
 * Covers the wording of practice figures and the course of making a certificate. The first tests
 * call the converters directly; the last two run a real controller against a service faked by
 * `serve`, and check the text the user ends up with.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { createPracticeController } from './practiceController.ts';
import { figureText, toPracticePage, toReputation } from './practiceRecords.ts';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

test('figures are read at a glance', () => {
  // One decimal at most, and none when it is zero: 4.56 gives "4.6" and "5.0" gives "5". Null and
  // an empty text must become "—", though `Number` would make 0 of both.
  expect([4, 4.56, '5.0', null, ''].map((value) => figureText(value))).toEqual(['4', '4.6', '5', '—', '—']);
  expect(figureText(87.25, '%')).toBe('87.3%');
});

// The order of precedence: a ready message, then missing orders, then the rating, then the bare
// name. With 3 orders and a rating of 4 needed, only the orders are told; 0 orders lets the rating
// speak.
test.each([
  [{ message: '再接再厉' }, '再接再厉'],
  [{ nextLevelName: '可靠', needOrders: 3, needRating: 4 }, '再完成 3 单可升至可靠'],
  [{ nextLevelName: '可靠', needOrders: 0, needRating: 4.5 }, '评分达到 4.5 可升至可靠'],
  [{ nextLevelName: '可靠' }, '下一级：可靠'],
  [undefined, ''],
])('the next level by %j', (nextLevelRequirement, text) => {
  expect(toReputation({ nextLevelRequirement }).nextLevel).toBe(text);
});

test('a record takes from its certificate what it does not say itself', () => {
  // Both levels carry a number, and the record's own "A" wins over "B". Only the link, which the
  // record lacks, is taken from the certificate.
  const row = { practiceTitle: '选题表', certificateNo: 'A', certificate: { certificateNo: 'B', verifyUrl: 'https://verify.test/B' } };
  const { list, count } = toPracticePage({ list: [row], total: 1, summary: { total: 6 } });
  expect(list).toMatchObject([{ title: '选题表', certificateNo: 'A', verifyUrl: 'https://verify.test/B' }]);
  expect(count).toBe(6);
});

test('a certificate is made on the page that is shown, and its link is told when it cannot be copied', async () => {
  const pages: (string | null)[] = [];
  serve(({ method, query }) => {
    if (method === 'POST') return json({ code: 0, data: { exportFileUrl: 'https://verify.test/1' } });
    pages.push(query.get('pageNo'));
    // Page 2 fails, so page 1 stays the page that is shown. The read after the certificate must
    // therefore ask for page 1 again, which gives the order 1, 2, 1 checked at the end.
    return query.get('pageNo') === '2' ? json({ code: 500, msg: '系统异常' }) : json({ code: 0, data: { list: [{ id: 1 }], total: 6 } });
  });
  // Without a clipboard the copy cannot succeed, so the link has to appear in the outcome text.
  vi.stubGlobal('navigator', {});
  const controller = createPracticeController();
  await controller.refresh();
  await controller.openPage(2);
  const [record] = controller.getState().data?.list ?? [];
  if (!record) throw new Error('no record');
  await controller.certify(record);
  expect(controller.getState().outcome?.text).toBe('实践证明已生成，核验链接：https://verify.test/1');
  expect(pages).toEqual(['1', '2', '1']);
});

test('a certificate that was made is found, though the answer was lost', async () => {
  const record = { id: 7, verifyUrl: '' };
  serve(({ method }) => {
    if (method === 'GET') return json({ code: 0, data: { list: [record] } });
    // The record is changed before the request rejects, as when the service did the work and the
    // connection broke afterwards. Only reading the list again can reveal the link, and the
    // outcome must then not count as an error.
    record.verifyUrl = 'https://verify.test/7';
    return Promise.reject(new TypeError('Failed to fetch'));
  });
  const controller = createPracticeController();
  const read = await controller.refresh();
  if (!read?.list[0]) throw new Error('no record');
  await controller.certify(read.list[0]);
  expect(controller.getState().outcome).toMatchObject({ text: '实践证明已生成，核验链接：https://verify.test/7', isError: false });
});
