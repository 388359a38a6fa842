/*
 * Checks how paths map to sections, how tab keys and labels map to each other, and how navigation
 * treats the browser history.
 */
import { expect, test, vi } from 'vitest';
import { navigateToSection, navSectionOf, sectionTabKey, sectionTabLabel } from './sections.ts';

// A root counts only whole or before a slash, so "/tasksheet" falls back to messages.
test.each([
  ['/tasks/12/', '/', 'tasks'],
  ['/tasksheet', '/', 'messages'],
  ['/me/settings', '/', 'profile'],
  ['/profile/themes/', '/', 'themes'],
  ['/profile/themes/x', '/', 'profile'],
  ['/billing/plans', '/', 'billing'],
  ['/app/cloud-fde', '/app/', 'cloud-fde'],
  ['/', '/', 'messages'],
])('%s under %s belongs to %s', (path, base, section) => {
  expect(navSectionOf(path, base)).toBe(section);
});

// An unknown or missing key gives the first tab of that section; a label from another section
// gives an empty key.
test('a market keeps its tab in the address by key', () => {
  expect(sectionTabLabel('tasks', 'undertaken')).toBe('我承接的');
  expect(sectionTabLabel('community', 'undertaken')).toBe('公开 Feed');
  expect(sectionTabLabel('agents', null)).toBe('智能体市场');
  expect([sectionTabKey('agents', '服务订单'), sectionTabKey('agents', '我的任务')]).toEqual(['orders', '']);
});

test('going to the section on screen makes the router look again, without a new history entry', () => {
  history.replaceState(null, '', '/tasks?view=mine');
  const moved = vi.fn();
  window.addEventListener('popstate', moved);
  const entries = history.length;
  // The query counts as part of the address, so the first call adds an entry for "/tasks". The
  // second finds it already there and only sends the event: one entry, two events.
  navigateToSection('tasks');
  navigateToSection('tasks');
  expect([location.pathname + location.search, history.length - entries, moved.mock.calls.length]).toEqual(['/tasks', 1, 2]);
  window.removeEventListener('popstate', moved);
});
