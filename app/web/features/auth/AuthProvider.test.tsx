import { act, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { userApi } from '#web/shared/account/userApi.ts';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { hasSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { AuthProvider, profileDisplayName, useAuth } from './AuthProvider.tsx';

const signIn = (userId: string) => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });

interface HeldRead {
  readonly answer: (profile: Row) => void;
  readonly fail: (failure: Error) => void;
}

/** Holds each profile read until the test answers it. */
function heldProfiles() {
  const reads: HeldRead[] = [];
  vi.spyOn(userApi, 'getProfile').mockImplementation(() => new Promise((answer, fail) => reads.push({ answer, fail })));
  return reads;
}

const Chip = () => {
  const { status, profile } = useAuth();
  return <p>{`${status} ${profileDisplayName(profile)}`}</p>;
};

const chip = () => screen.getByRole('paragraph').textContent;

const open = () =>
  render(
    <AuthProvider>
      <Chip />
    </AuthProvider>,
  );

test('another account never appears under the name of the one before', async () => {
  const reads = heldProfiles();
  signIn('1');
  open();
  await act(async () => reads[0]?.answer({ nickname: '林沐' }));
  expect(chip()).toBe('authenticated 林沐');

  act(() => signIn('2'));
  expect(chip()).toBe('checking 未登录');
  act(() => signIn('3'));
  await act(async () => reads[1]?.answer({ nickname: '陈屿' }));
  expect(chip()).toBe('checking 未登录');
  await act(async () => reads[2]?.answer({ mobile: '13800138000' }));
  expect(chip()).toBe('authenticated 13800138000');
});

test.each([
  ['a lost connection keeps the user signed in', new RequestError('网络连接失败，请检查网络后重试'), 'authenticated 未登录', true],
  ['a refusal ends the sign-in', new RequestError('登录已失效', { code: 401 }), 'anonymous 未登录', false],
])('%s', async (_name, failure, shown, signedIn) => {
  const reads = heldProfiles();
  signIn('1');
  open();
  await act(async () => reads[0]?.fail(failure));
  expect([chip(), hasSession()]).toEqual([shown, signedIn]);
});
