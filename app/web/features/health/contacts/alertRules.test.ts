import { expect, test } from 'vitest';
import { toEmergencyContact, toReachLog } from '#web/features/health/healthRecords.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { callLink, enabledContacts, isDenial, recordOfTelling, resolveAlertRole } from './alertRules.ts';

const alertId = '9007199254740993';
const older = ['9007199254740992', '9007199254740990'];
const newer = ['9007199254740996', '9007199254740995'];

test.each([
  ['on the second page', [newer, [alertId, ...older]], 'wearer', 2],
  ['nowhere, and the rest is older', [[newer[0] ?? '', older[0] ?? ''], [alertId]], 'contact', 1],
  ['nowhere, and the page is the last one', [['9007199254740996'], [alertId]], 'contact', 1],
  ['nowhere, and the ids say nothing', [['', ''], [alertId]], 'contact', 1],
  ['too far back', [newer, newer, newer, [alertId]], 'contact', 3],
])('an alert that stands %s of the own ones', async (_where, pages, role, count) => {
  let read = 0;
  const readPage = async () => {
    read += 1;
    return { ids: pages[read - 1] ?? [], total: undefined };
  };
  expect([await resolveAlertRole(alertId, readPage, 2, 3), read]).toEqual([role, count]);
});

test('no page is asked for that the total rules out', async () => {
  expect(await resolveAlertRole(alertId, async (pageNo) => ({ ids: pageNo === 1 ? newer : [alertId], total: 2 }), 2)).toBe('contact');
});

test.each([
  ['138-0013 8000', 'tel:13800138000'],
  [' +8613800138000 ', 'tel:+8613800138000'],
  ['12', undefined],
  ['转 8001', undefined],
])('%s is called by %s', (phone, link) => {
  expect(callLink(phone)).toBe(link);
});

test('who is told comes in the order of the priorities, without those who are not', () => {
  const contacts = [{ id: 1 }, { id: 2, priority: 5 }, { id: 3, priority: 1, status: 0 }, { id: 4, priority: 2 }].map(toEmergencyContact);
  expect(enabledContacts(contacts).map(({ id }) => id)).toEqual(['4', '2', '1']);
});

test.each([
  ['a 404', new RequestError('没有找到', { code: 404, httpStatus: 200 }), true],
  ['a refusal that says so', new RequestError('你不是该告警的联系人', { code: 1001, httpStatus: 200 }), true],
  ['a busy service', new RequestError('服务繁忙', { code: 500, httpStatus: 500 }), false],
  ['a lost answer, whatever it says', new RequestError('域名不存在'), false],
])('%s takes the alert away: %s', (_name, failure, isOver) => {
  expect(isDenial(failure)).toBe(isOver);
});

const told = { reachStatus: 'sent', contactName: '陈屿', contactPhoneMasked: '138****8001', createTime: '2027-01-02 09:05:40' };

test.each([
  ['the alarm has reached them', {}, true],
  ['its time is kept to the minute', { createTime: '2027-01-02 09:05' }, true],
  ['it did not get through', { reachStatus: 'failed' }, false],
  ['it went to a number of before', { contactPhoneMasked: '139****8001' }, false],
  ['it went to somebody else on that number', { contactName: '周以宁' }, false],
  ['they were told of an earlier alarm', { createTime: '2027-01-01 09:05:40' }, false],
  ['they were added after it, and told of the next one', { createTime: '2027-01-02 11:20:00' }, false],
])('a record of telling a contact: %s', (_name, change, isTold) => {
  const contact = toEmergencyContact({ id: 1, contactName: '陈屿', contactPhone: '13800138001' });
  expect(recordOfTelling([toReachLog({ ...told, ...change })], contact, '2027-01-02T09:05:30') !== undefined).toBe(isTold);
});
