import { expect, test } from 'vitest';
import { parseWearableCode } from './wearableCode.ts';

const address = 'AABBCCDDEEFF';
const byAddress = { deviceCode: `H21-${address}`, wearableMac: address };

test.each([
  ['h21_aabbccddeeff', byAddress],
  ['https://watch.test/?code=H21-AABBCCDDEEFF&lot=7', byAddress],
  [' AA:BB:CC:DD:EE:FF ', byAddress],
  ['{"MAC":"AABBCCDDEEFF"}', byAddress],
  ['{"sn":" X1 ","mac":"aa-bb-cc-dd-ee-ff"}', { deviceCode: 'X1', wearableMac: address }],
  ['{"deviceCode":"D1","mac":"123"}', { deviceCode: 'D1' }],
  ['{"sn":12345678901234567890}', { deviceCode: '12345678901234567890' }],
  ['ABC123', { deviceCode: 'ABC123' }],
  ['SN-2024-ABCDEF-01', { deviceCode: 'SN-2024-ABCDEF-01' }],
  ['H21-AABBCCDDEEFF00', { deviceCode: 'H21-AABBCCDDEEFF00' }],
])('"%s" on a wearable', (text, code) => {
  expect(parseWearableCode(text)).toEqual(code);
});

test('blanks are no code', () => {
  expect(() => parseWearableCode('  ')).toThrow('请输入设备编号');
});
