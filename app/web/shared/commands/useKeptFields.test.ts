import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { fieldsLike, useKeptFields } from './useKeptFields.ts';

const blank = { title: '', tags: [] as string[], inputs: [{ name: '', required: true }] };
const signIn = (userId: string) => saveSignInSession({ accessToken: `a${userId}`, refreshToken: 'r', userId });
const open = () => renderHook(() => useKeptFields('form', fieldsLike(blank))).result;

test('a form waits for its writer alone, until it is sent', () => {
  signIn('7');
  const form = open();
  const typed = { title: '甲', inputs: [{ name: 'url', required: false }] };
  act(() => form.current[1](typed));
  expect([form.current[0], open().current[0]]).toEqual([typed, typed]);
  signIn('8');
  expect(open().current[0]).toBeUndefined();
  signIn('7');
  open().current[2]();
  expect(open().current[0]).toBeUndefined();
});

test('what an older form has left behind does not break a newer one', () => {
  const read = fieldsLike(blank);
  expect(read({ title: 5, tags: ['甲', 1], inputs: [{ name: 'url' }], gone: '' })).toEqual({});
  expect(read({ title: '甲', tags: ['乙'], inputs: [] })).toEqual({ title: '甲', tags: ['乙'], inputs: [] });
  expect(read('甲')).toBeUndefined();
});
