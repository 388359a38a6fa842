import { expect, test } from 'vitest';
import { toEmergencyContact } from '#web/features/health/healthRecords.ts';
import { contactBody, contactFault, isListed, newContact } from './contactForm.ts';

const listed = toEmergencyContact({ id: 1, contactName: '陈屿', contactPhone: '13800138001' });
const sound = { ...newContact([listed]), contactName: ' 周以宁 ', contactPhone: '+8613800138000' };

test.each([
  ['nothing', {}, undefined],
  ['no name', { contactName: '  ' }, 'contactName'],
  ['dashes in the number', { contactPhone: '138-0013-8000' }, 'contactPhone'],
  ['a number of four digits', { contactPhone: '1380' }, 'contactPhone'],
  ['a "+" and twenty digits', { contactPhone: `+${'1'.repeat(20)}` }, undefined],
  ['a priority after the last one', { priority: '101' }, 'priority'],
  ['half a priority', { priority: '1.5' }, 'priority'],
  ['no priority', { priority: '' }, undefined],
])('a form with %s wrong: %s', (_what, change, field) => {
  expect(contactFault({ ...sound, ...change })?.field).toBe(field);
});

test('what is sent is without blanks, and without what is empty', () => {
  const body = { contactName: '周以宁', contactPhone: '+8613800138000', relationship: undefined, priority: 2, status: 1 };
  expect(contactBody({ ...sound, relationship: '  ' })).toEqual(body);
  expect(contactBody({ ...sound, priority: '' }).priority).toBe(1);
});

test('what was typed comes back, unless it stands in the list already', () => {
  expect(isListed([listed], sound)).toBe(false);
  expect(isListed([listed], { ...sound, contactPhone: listed.contactPhone })).toBe(true);
});
