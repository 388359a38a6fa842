import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { ConnectorInfo, ConnectorStatus, DesktopBridge, WindowControls } from '#app/bridge.ts';
import { setDisplayLanguage } from '#web/shared/i18n/displayLanguage.ts';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { DesktopTitleBar } from './DesktopTitleBar.tsx';

afterEach(() => vi.unstubAllGlobals());

/** A host that answers and tells when the test wants it to. */
function openHost() {
  const answer = { maximized: (_: boolean) => {}, connector: (_: ConnectorInfo) => {} };
  const tell = { maximized: (_: boolean) => {}, connector: (_: ConnectorStatus) => {} };
  const controls = {
    getMaximized: () => new Promise<boolean>((resolve) => (answer.maximized = resolve)),
    onMaximizedChange(hear) {
      tell.maximized = hear;
      return () => undefined;
    },
    minimize: vi.fn(async () => undefined),
    maximizeOrRestore: vi.fn(async () => undefined),
    close: vi.fn(async () => undefined),
  } satisfies WindowControls;
  const bridge: Partial<DesktopBridge> = {
    getConnectorInfo: () => new Promise<ConnectorInfo>((resolve) => (answer.connector = resolve)),
    onConnectorStatus(hear) {
      tell.connector = hear;
      return () => undefined;
    },
  };
  vi.stubGlobal('telvaroDesktop', bridge);
  return { answer, tell, controls };
}

const status = (state: ConnectorStatus['state']): ConnectorStatus => ({
  state,
  running: state === 'running',
  port: 5188,
  deviceId: 'd',
  machineName: 'DESKTOP-01',
});
const info: ConnectorInfo = { ok: true, baseUrl: '', running: true, port: 5188, deviceId: 'd', machineName: 'DESKTOP-01' };

test('shows what the host answers, and what it tells above all', async () => {
  const { answer, tell, controls } = openHost();
  render(<DesktopTitleBar controls={controls} />);
  screen.getByText('本地连接器待就绪');
  await act(async () => answer.connector(info));
  expect(screen.getByText('连接器在线 · Codex').parentElement?.title).toBe('DESKTOP-01');

  act(() => tell.maximized(true));
  await act(async () => answer.maximized(false));
  screen.getByRole('button', { name: '还原' });
  act(() => tell.connector(status('starting')));
  screen.getByText('正在连接 Codex…');
});

test('an old answer does not undo what the host has told since', async () => {
  const { answer, tell, controls } = openHost();
  render(<DesktopTitleBar controls={controls} />);
  act(() => tell.connector(status('exited')));
  await act(async () => answer.connector(info));
  screen.getByText('本地连接器待就绪');
});

test('the window obeys its buttons while a dialog is open', () => {
  const { controls } = openHost();
  render(
    <>
      <DesktopTitleBar controls={controls} />
      <ModalDialog open label="协商退款" onCancel={() => undefined}>
        <input aria-label="金额" />
      </ModalDialog>
    </>,
  );
  const dialog = within(screen.getByRole('dialog'));
  for (const name of ['最小化', '最大化', '关闭窗口']) fireEvent.click(dialog.getByRole('button', { name }));
  expect([controls.minimize, controls.maximizeOrRestore, controls.close].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
});

test('speaks the display language', async () => {
  const { controls } = openHost();
  render(<DesktopTitleBar controls={controls} />);
  await act(() => setDisplayLanguage('en'));
  const texts = ['Telvaro', 'Quick Search / Command', 'Connector Standby'];
  expect(texts.filter((text) => screen.queryByText(text))).toEqual(texts);
  await act(() => setDisplayLanguage('zh-CN'));
});
