/** The icon that keeps the closed window within reach. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { ConnectorStatus } from './bridge.ts';
import type { Tray, WindowHost } from './window-host.ts';

export interface TrayActions {
  show(): void;
  reload(): void;
  checkConnector(): void;
  quit(): void;
}

export function createTray(host: WindowHost, status: ConnectorStatus, actions: TrayActions): Tray | undefined {
  const icons = [join(host.folders.host, 'build', 'icon.ico'), join(host.folders.host, 'web', 'assets', 'design', 'brand-r.png')];
  for (const icon of icons.filter(existsSync)) {
    const tray = host.createTray({
      icon,
      tooltip: trayTooltip(status),
      menu: [
        { label: '打开Telvaro管家', click: actions.show },
        { label: '重新加载页面', click: actions.reload },
        { label: '检测本地 Codex 连接器', click: actions.checkConnector },
        'separator',
        { label: '退出Telvaro', click: actions.quit },
      ],
      onClick: actions.show,
    });
    if (tray) return tray;
  }
  return undefined;
}

export function trayTooltip({ running, port }: ConnectorStatus): string {
  return `Telvaro管家 · ${running ? `Codex 连接器在线 (:${port})` : '点击打开主窗口'}`;
}
