import { refuse } from './refusal.ts';

/**
 * What a request brings in its path, its query or its body. `body.id('taskId')` reads one field and refuses the request
 * when it is missing or malformed; `body.id('taskId', null)` gives null when it is missing.
 */
export interface Fields {
  readonly values: Readonly<Record<string, unknown>>;
  readonly text: Reader<string>;
  readonly id: Reader<bigint>;
  readonly number: Reader<number>;
  readonly flag: Reader<boolean>;
  readonly file: Reader<File>;
  readonly record: Reader<Fields>;
  readonly ids: Reader<bigint[]>;
  readonly texts: Reader<string[]>;
  readonly records: Reader<Fields[]>;
  /** Takes over the fields that the record has; a value of another kind is refused. */
  writeTo(record: object): void;
}

interface Reader<T> {
  (name: string): T;
  <F>(name: string, missing: F): T | F;
}

export function fieldsOf(values: Readonly<Record<string, unknown>>): Fields {
  function reader<T>(parse: (value: unknown) => T | undefined): Reader<T> {
    function read(name: string): T;
    function read<F>(name: string, missing: F): T | F;
    function read(name: string, ...missing: unknown[]) {
      const value = values[name];
      if (value == null && missing.length > 0) return missing[0];
      return parse(value) ?? refuse(400, `请求参数不正确：${name}`);
    }
    return read;
  }

  return {
    values,
    text: reader(toText),
    id: reader(toId),
    number: reader(toNumber),
    flag: reader((value) => flags.get(String(value))),
    file: reader((value) => (value instanceof File ? value : undefined)),
    record: reader(toRecord),
    ids: reader((value) => toList(value, toId)),
    texts: reader((value) => toList(value, toText)),
    records: reader((value) => toList(value, toRecord)),
    writeTo(record) {
      for (const [name, held] of Object.entries(record)) {
        const value = values[name];
        if (value === undefined) continue;
        if (typeof value !== typeof held) refuse(400, `请求参数不正确：${name}`);
        Object.assign(record, { [name]: value });
      }
    },
  };
}

const highestId = 2n ** 63n - 1n;

const flags = new Map([
  ['true', true],
  ['1', true],
  ['false', false],
  ['0', false],
]);

const toText = (value: unknown) => (typeof value === 'string' ? value : undefined);

/** Ids come as numbers or as text. */
function toId(value: unknown): bigint | undefined {
  if (!/^[1-9]\d{0,18}$/.test(String(value))) return undefined;
  const id = BigInt(String(value));
  return id <= highestId ? id : undefined;
}

function toNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

const toRecord = (value: unknown) =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? fieldsOf(value as Record<string, unknown>) : undefined;

function toList<T>(value: unknown, parse: (item: unknown) => T | undefined): T[] | undefined {
  if (!Array.isArray(value)) return undefined;
  const items = value.map(parse).filter((item) => item !== undefined);
  return items.length === value.length ? items : undefined;
}
