import { act, fireEvent, render, screen } from '@testing-library/react';
import { type ReactNode, useState } from 'react';
import { Link, MemoryRouter } from 'react-router';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';
import { GuardedRoute, InnerRoute } from './wrappers.tsx';

const signIn = (userId: string) => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId });

function Page() {
  const [draft, setDraft] = useState('');
  if (draft === 'broken') throw new Error('broken');
  return <input aria-label="草稿" value={draft} onChange={(event) => setDraft(event.target.value)} />;
}

const draft = () => screen.getByLabelText<HTMLInputElement>('草稿').value;
const type = (value: string) => fireEvent.change(screen.getByLabelText('草稿'), { target: { value } });

beforeEach(() => {
  vi.spyOn(httpClient, 'get').mockResolvedValue({});
  signIn('1');
});

async function open(element: ReactNode) {
  await act(async () =>
    render(
      <MemoryRouter>
        <AuthProvider>
          <Link to="/next">next</Link>
          {element}
        </AuthProvider>
      </MemoryRouter>,
    ),
  );
  type('给张三的留言');
}

describe.each([
  ['a page in a port', <RoutePort key="port">{<Page />}</RoutePort>],
  ['a page in a frame of its route', <InnerRoute key="inner" child={<Page />} />],
  ['a page with a frame of its own', <GuardedRoute key="guarded" page="tasks" child={<Page />} />],
])('%s', (_name, element) => {
  test('starts afresh for another account and for another path, not for a refreshed session', async () => {
    await open(element);
    await act(async () => signIn('1'));
    expect(draft()).toBe('给张三的留言');
    await act(async () => signIn('2'));
    expect(draft()).toBe('');
    type('x');
    await act(async () => screen.getByText('next').click());
    expect(draft()).toBe('');
  });

  test('leaves the way out open when it fails', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    await open(element);
    await act(async () => type('broken'));
    expect(screen.getByRole('alert').textContent).toContain('页面遇到了意外中断');
    await act(async () => screen.getByText('next').click());
    expect(draft()).toBe('');
  });
});

test('an editor with a key of its own outlives a change of path, not a change of account', async () => {
  await open(
    <RoutePort editorKey="capability:5">
      <Page />
    </RoutePort>,
  );
  await act(async () => screen.getByText('next').click());
  expect(draft()).toBe('给张三的留言');
  await act(async () => signIn('2'));
  expect(draft()).toBe('');
});

test('a page that follows the account itself keeps what was typed', async () => {
  await open(
    <RoutePort outlivesAccount>
      <Page />
    </RoutePort>,
  );
  await act(async () => signIn('2'));
  expect(draft()).toBe('给张三的留言');
});
