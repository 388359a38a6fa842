import { parsedRecord, pickText, type Row } from '#web/shared/api/answerReaders.ts';

export interface WearableCode {
  readonly deviceCode: string;
  /** Twelve upper-case hexadecimal digits. */
  readonly wearableMac?: string;
}

/** Reads what stands on a wearable, or in the picture on its box. */
export function parseWearableCode(typed: string): WearableCode {
  const text = typed.trim();
  if (!text) throw new Error('请输入设备编号');
  return codeInRecord(parsedRecord(text)) ?? codeOfAddress(addressIn(text)) ?? { deviceCode: text };
}

function codeInRecord(row: Row): WearableCode | undefined {
  const address = hexDigits(pickText(row, 'wearableMac', 'wearable_mac', 'mac', 'MAC'));
  const deviceCode = pickText(row, 'deviceCode', 'device_code', 'sn');
  if (!deviceCode) return codeOfAddress(address);
  return isAddress(address) ? { deviceCode, wearableMac: address } : { deviceCode };
}

/** Any other code, such as a serial number, may happen to hold twelve such digits as well. */
function addressIn(text: string): string {
  const afterModel = /H21[-_]?([\dA-F]{12})(?![\dA-F])/i.exec(text)?.[1];
  return hexDigits(afterModel ?? (/^([\dA-F][-:_. ]*){12}$/i.test(text) ? text : ''));
}

const codeOfAddress = (address: string): WearableCode | undefined =>
  isAddress(address) ? { deviceCode: `H21-${address}`, wearableMac: address } : undefined;

const hexDigits = (text: string) => text.replace(/[^\dA-F]/gi, '').toUpperCase();
const isAddress = (digits: string) => digits.length === 12;
