/*
 * Checks the rules for stored preferences: which ids give a key, which fields of a record survive,
 * and what fills the gaps.
 */
import { expect, test } from 'vitest';
import { agentPreferencesKey, preferencesInForce, toAgentPreferences } from './agentPreferences.ts';

test('preferences are stored only for real conversations', () => {
  expect(agentPreferencesKey(2, '7', 5)).toBe('telvaro:private-agent-preferences:v2:7:5');
  // One id that cannot be read, be it negative, with a leading zero or null, empties the whole
  // key.
  expect([agentPreferencesKey(2, '7', '-1000'), agentPreferencesKey(2, '7', '05'), agentPreferencesKey(1, null, '5', '6')]).toEqual([
    '',
    '',
    '',
  ]);
});

test('of a stored record only what is still valid counts', () => {
  const stored = toAgentPreferences({ workingDirectory: 'D:\\work', permission: 'full', effort: 'max', other: 1 });
  expect(stored).toEqual({ workingDirectory: 'D:\\work' });
  // One character over the limit drops the directory. With no other field left the result is
  // undefined, not an empty record.
  expect([toAgentPreferences({ workingDirectory: 'a'.repeat(1_025) }), toAgentPreferences(null)]).toEqual([undefined, undefined]);
  expect(preferencesInForce(stored, 'high')).toEqual({ workingDirectory: 'D:\\work', permission: '', effort: 'high' });
  // The user's choice goes before the agent's own effort. An agent effort that is not on offer,
  // such as max, gives medium.
  expect(preferencesInForce({ effort: 'low' }, 'max').effort).toBe('low');
  expect(preferencesInForce(undefined, 'max').effort).toBe('medium');
});
