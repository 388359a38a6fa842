import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { BrowserRouter, useLocation } from 'react-router';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { AuthProvider } from '#web/features/auth/AuthProvider.tsx';
import { userApi } from '#web/shared/account/userApi.ts';
import type { Row } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { readAppearance, storeAppearance } from '#web/shared/appearance/appearance.ts';
import { navigateToSection } from '#web/shared/navigation/sections.ts';
import { currentSessionContext, saveRefreshedSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { ToastHost } from '#web/shared/ui/ToastHost.tsx';
import { MainPagesHost } from './MainPagesHost.tsx';

/** What the module of the publish dialogs waits for. */
const publishEntry = vi.hoisted(() => ({ arrival: Promise.resolve() }));
vi.mock('./PublishEntry.tsx', async (importOriginal) => {
  await publishEntry.arrival;
  return importOriginal();
});

/** Hands up whatever is typed into it. */
vi.mock('#web/pages/MarketPageSwitch.tsx', () => ({
  default: ({ page, onPreview }: { page: string; onPreview: (label: string) => void }) => (
    <input aria-label={`market of ${page}`} onChange={(event) => onPreview(event.target.value)} />
  ),
}));

const session = (userId: string) => ({ accessToken: `a-${userId}`, refreshToken: `r-${userId}`, userId });

const Address = () => {
  const { pathname, search } = useLocation();
  return <i id="address">{pathname + search}</i>;
};
const address = () => document.getElementById('address')?.textContent;

async function open(path: string) {
  history.replaceState(null, '', path);
  await act(async () =>
    render(
      <BrowserRouter>
        <AuthProvider>
          <MainPagesHost />
          <Address />
          <ToastHost />
        </AuthProvider>
      </BrowserRouter>,
    ),
  );
}

beforeEach(() => {
  vi.spyOn(httpClient, 'get').mockResolvedValue({ userId: '7', nickname: '林沐' });
  saveSignInSession(session('7'));
});

test.each([
  ['/tasks?view=mine', 'market of tasks'],
  ['/capabilities?view=market', 'market of capabilities'],
  ['/capabilities?view=appointments', '能力范围'],
  ['/agents', 'market of agents'],
  ['/agents?view=listings', '我的智能体来源'],
])('%s shows %s', async (path, label) => {
  await open(path);
  await screen.findByLabelText(label);
  expect(screen.queryAllByLabelText(/^market of/)).toHaveLength(label.startsWith('market') ? 1 : 0);
});

describe('an action that a page hands up', () => {
  const openMarket = async () => {
    await open('/tasks');
    await screen.findByLabelText('market of tasks');
  };
  const handUp = (label: string) =>
    act(async () => fireEvent.change(screen.getByLabelText('market of tasks'), { target: { value: label } }));

  // The first one to ask for a publish dialog, which is fetched once.
  test('is answered at once while its dialog is still being fetched', async () => {
    let arrive = () => {};
    publishEntry.arrival = new Promise((resolve) => {
      arrive = resolve;
    });
    await openMarket();
    await handUp('发布能力卡');
    expect((await screen.findByText('正在读取…')).role).toBe('status');
    arrive();
    await waitFor(() => expect(address()).toBe('/capabilities/publish/chat'));
  });

  test('opens no publish dialog before it is known who is signed in', async () => {
    vi.mocked(httpClient.get).mockReturnValue(new Promise(() => undefined));
    await openMarket();
    await handUp('发布任务');
    expect(address()).toBe('/tasks/publish');
  });

  test('is shown for a while by its text alone when it has failed', async () => {
    await openMarket();
    vi.useFakeTimers();
    await handUp('错误：这是你自己发布的任务');
    expect(screen.getByRole('status').textContent).toBe('这是你自己发布的任务');
    act(() => vi.advanceTimersByTime(3800));
    expect(screen.queryByRole('status')).toBeNull();
    vi.useRealTimers();
  });
});

describe('a theme', () => {
  let settings: Row = {};
  const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })));
  const colours = () => ({ ...document.documentElement.dataset });
  /** A page that is still loading has a status of its own. */
  const toast = () => screen.queryByRole('button', { name: '关闭提示' })?.parentElement?.textContent;

  beforeEach(async () => {
    settings = {};
    vi.spyOn(userApi, 'saveSettings').mockImplementation(async (saved) => Object.assign(settings, saved));
    vi.spyOn(userApi, 'getSettings').mockImplementation(async () => settings);
    storeAppearance({ id: '11', mode: 'light' });
    await open('/profile/themes');
    await screen.findByText('界面预览');
    await press('05 藏蓝 × 芭比粉');
    await press('深色');
  });

  test('counts once the account gives it back', async () => {
    await press('应用主题');
    expect([toast(), address(), readAppearance()]).toEqual(['主题已应用', '/profile', { id: '05', mode: 'dark' }]);
    expect(settings).toEqual({ paletteId: '05', theme: 'dark' });
  });

  test('counts too when only the answer was lost', async () => {
    vi.mocked(userApi.saveSettings).mockImplementation(async (saved) => {
      Object.assign(settings, saved);
      throw new TypeError('Failed to fetch');
    });
    await press('应用主题');
    expect([toast(), readAppearance().id]).toEqual(['主题已应用', '05']);
  });

  test('that the account did not keep stays a preview', async () => {
    vi.mocked(userApi.getSettings).mockResolvedValue({ paletteId: '05', theme: 'light' });
    await press('应用主题');
    expect([toast(), address(), readAppearance().id]).toEqual(['主题保存未生效，请重试', '/profile/themes', '11']);
    expect(colours()).toEqual({ theme: '05', mode: 'dark' });
  });

  test('previewed outlives a refreshed session', () => {
    act(() => void saveRefreshedSession(session('7'), currentSessionContext()));
    expect(colours()).toEqual({ theme: '05', mode: 'dark' });
  });

  describe('while it is being saved', () => {
    let answer = () => {};

    beforeEach(async () => {
      vi.mocked(userApi.saveSettings).mockReturnValue(new Promise((resolve) => (answer = () => resolve(undefined))));
      settings = { paletteId: '05', theme: 'dark' };
      await press('应用主题');
    });

    test('leaves the user on the page where he has gone', async () => {
      act(() => navigateToSection('tasks'));
      await act(async () => answer());
      expect([toast(), address(), colours().theme]).toEqual(['主题已应用', '/tasks', '05']);
    });

    test('never reaches another account', async () => {
      // The other account has chosen nothing yet.
      settings = {};
      act(() => saveSignInSession(session('8')));
      await act(async () => answer());
      expect([toast(), readAppearance().id]).toEqual([undefined, '11']);
    });
  });
});
