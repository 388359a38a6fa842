/** Decimal text of a positive integer up to 9223372036854775807. Carried as text end to end. */
export type BusinessId = string;

export type IdFault = 'inexact' | 'malformed' | 'range';

const largestId = '9223372036854775807';

export function readBusinessId(value: unknown): { id: BusinessId } | { fault: IdFault } {
  // A number beyond the safe integers has lost digits already: it may name somebody else.
  if (typeof value === 'number' && !Number.isSafeInteger(value)) return { fault: 'inexact' };
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
  if (!/^[1-9]\d*$/.test(text)) return { fault: 'malformed' };
  if (text.length > largestId.length || (text.length === largestId.length && text > largestId)) return { fault: 'range' };
  return { id: text };
}

/** A check that gives the id or fails with the caller's own text for the fault. */
export function idCheck(texts: Record<IdFault, string>): (value: unknown) => BusinessId {
  return (value) => {
    const read = readBusinessId(value);
    if ('fault' in read) throw new Error(texts[read.fault]);
    return read.id;
  };
}

/** An id from a field that may have none. */
export function idOrEmpty(value: unknown): BusinessId | '' {
  const read = readBusinessId(value);
  return 'id' in read ? read.id : '';
}

/** For bodies in which the service takes ids as numbers. One too long for a number stays text: rounded, it would name something else. */
export const exactNumber = (id: BusinessId): number | string => (Number.isSafeInteger(Number(id)) ? Number(id) : id);

/** `idCheck` with the usual texts. */
export const toBusinessId = idCheck({
  inexact: '标识精度已丢失，请刷新后重试',
  malformed: '业务编号无效',
  range: '业务编号超出有效范围',
});
