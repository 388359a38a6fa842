import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const root = join(import.meta.dirname);
const readme = readFileSync(join(root, '../shared/README.md'), 'utf8');
const [, section = ''] = /^## `commands\/`(.*?)^\| module/ms.exec(readme) ?? [];
const kinds = [...section.matchAll(/\| `([\w/]+\.ts)` +\|/g)].map(([, module = '']) => module);
const named = [...section.matchAll(/`features\/([\w/.-]+)`/g)].map(([, path = '']) => path);

const textOf = (feature: string) =>
  readdirSync(join(root, feature), { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.tsx?$/.test(file))
    .map((file) => readFileSync(join(root, feature, file), 'utf8'))
    .join('\n');

test('a feature that writes stands on a shared kind of write, or the list of kinds says why not', () => {
  const features = readdirSync(root, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? entry.name : []));
  const byHand = features.filter((feature) => {
    const text = textOf(feature);
    return /httpClient\s*\.(post|put|patch|delete)\b/.test(text) && !kinds.some((kind) => text.includes(`/${kind}'`));
  });
  expect(byHand.filter((feature) => !named.includes(`${feature}/`))).toEqual([]);
  expect([kinds.length > 5, byHand.length > 0, named.filter((path) => !existsSync(join(root, path)))]).toEqual([true, true, []]);
});
