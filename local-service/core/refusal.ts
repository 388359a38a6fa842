/** The service says no: an envelope with this code and text. The HTTP status stays 200 unless one is given. */
export class Refusal extends Error {
  readonly code: number;
  readonly httpStatus: number;

  constructor(code: number, text: string, httpStatus: number) {
    super(text);
    this.code = code;
    this.httpStatus = httpStatus;
  }
}

export function refuse(code: number, text: string, httpStatus = 200): never {
  throw new Refusal(code, text, httpStatus);
}

/** Refuses when there is a reason to. */
export function refuseFor(reason: Refusal | undefined): void {
  if (reason) throw reason;
}

/** The record that a request names, or a refusal with this text. */
export function found<T>(record: T | null | undefined, text: string): T {
  return record ?? refuse(404, text);
}

/** The same for a record that stands in a list. */
export const foundIn = <T>(records: readonly T[], isMeant: (record: T) => boolean, text: string): T => found(records.find(isMeant), text);

/** A write is refused when it is based on an older version of the record than the service holds. */
export function expectVersion(held: number, expected: number): void {
  if (expected !== held) refuse(409, '内容已被更新，请刷新后重试');
}
