/*
 * Checks readJson on texts where rounding or a match inside a string would show, then checks on
 * random trees that it undoes writeJson.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { readJson, writeJson } from './json.ts';

test.each([
  ['a long id', '{"id":9007199254740993123}', { id: 9007199254740993123n }],
  ['the highest exact number', '[9007199254740991,-9007199254740993]', [9007199254740991, -9007199254740993n]],
  ['a text that looks like a member', '{"text":"\\"id\\":9007199254740993123,"}', { text: '"id":9007199254740993123,' }],
  ['fractions and exponents', '[0.12500000000000000000,1000000000000000000e-3]', [0.125, 1e15]],
])('%s is read exactly', (_name, text, value) => {
  expect(readJson(text)).toEqual(value);
});

test('what is written is read back the same', () => {
  // Starts at 2^53 because readJson gives a smaller integer back as a number, which toEqual tells
  // apart from a bigint.
  const longId = fc.bigInt({ min: 2n ** 53n, max: 2n ** 63n - 1n });
  const { tree } = fc.letrec((tie) => ({
    tree: fc.oneof(
      fc.string(),
      fc.integer(),
      fc.boolean(),
      longId,
      fc.array(tie('tree')),
      fc.dictionary(fc.string(), tie('tree'), { noNullPrototype: true }),
    ),
  }));
  // Nested arrays and dictionaries put long ids beside strings at any depth.
  fc.assert(
    fc.property(tree, (value) => {
      expect(readJson(writeJson(value))).toEqual(value);
    }),
  );
});
