import fc from 'fast-check';
import { matchRoutes } from 'react-router';
import { expect, test } from 'vitest';
import { isListPage, pageCodeOf, pageCodeRoutes, restoredUiKind } from './pages.ts';

test.each([
  ['/tasks/publish', 'tasks/publish'],
  ['/tasks/123', 'tasks/:taskId'],
  ['/billing/plans/3', 'billing/*'],
  ['/billing', 'billing/*'],
  ['/', ''],
  ['/tasks/1/elsewhere', ''],
])('%s has the code "%s"', (pathname, code) => {
  expect(pageCodeOf(pathname)).toBe(code);
});

test('ranks pages as the router does', () => {
  const routes = pageCodeRoutes.map((path) => ({ path }));
  const words = [...new Set(pageCodeRoutes.flatMap((route) => route.split('/')))].filter((word) => /^[a-z]/.test(word));
  const segment = fc.oneof(
    { weight: 4, arbitrary: fc.constantFrom(...words) },
    fc.constantFrom('9007199254740993', 'Tasks', '', '%E4%BB%BB'),
  );
  fc.assert(
    fc.property(fc.array(segment, { maxLength: 6 }), (segments) => {
      const pathname = `/${segments.join('/')}`;
      expect(pageCodeOf(pathname)).toBe(matchRoutes(routes, pathname)?.[0]?.route.path.slice(1) ?? '');
    }),
    { numRuns: 400 },
  );
});

test.each([
  ['/tasks/', '', 'tasks', true],
  ['/tasks/12', '', 'task-detail', false],
  ['/agents/connections/new', '', 'integration', false],
  ['/cloud-fde', '?view=work', 'fde', true],
  ['/cloud-fde', '?view=new', 'fde', false],
  ['/cloud-fde/cases/x', '', 'fde', false],
  ['/', '', undefined, false],
])('%s%s is a screen of kind %s; a list: %s', (path, search, kind, isList) => {
  expect([restoredUiKind(path), isListPage(path, search)]).toEqual([kind, isList]);
});
