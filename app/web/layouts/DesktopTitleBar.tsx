import { Copy, Minus, Search, Square, X } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import type { ConnectorStatus, WindowControls } from '#app/bridge.ts';
import { assetUrl } from '#web/shared/appearance/assetUrl.ts';
import { desktopBridge } from '#web/shared/desktop/desktopBridge.ts';
import { type Bilingual, useBilingual } from '#web/shared/i18n/bilingual.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { openCommandPalette } from '#web/shared/navigation/openCommandPalette.ts';
import { raise, useTopDialog } from '#web/shared/ui/topDialog.ts';
import './DesktopTitleBar.css';

/** Stands in for the system's title bar, by which one moves, minimises and closes the window. */
export function DesktopTitleBar({ controls }: { readonly controls: WindowControls }) {
  const translate = useTranslate();
  const say = useBilingual();
  const dialog = useTopDialog();
  const [maximized, setMaximized] = useState(false);
  useEffect(() => followHost(controls.onMaximizedChange, controls.getMaximized, setMaximized), [controls]);
  const buttons = <WindowButtons controls={controls} maximized={maximized} />;
  return (
    <header className="tv-titlebar">
      <div className="tv-brand">
        <img src={assetUrl('assets/design/brand-r.png')} alt="" />
        <span>{translate('Telvaro管家')}</span>
      </div>
      <button
        className="tv-titlebar-search"
        type="button"
        data-track="shared/ui/DesktopTitleBar.openCommandPalette"
        onClick={openCommandPalette}
      >
        <Search className="tv-icon is-small" aria-hidden />
        <span className="tv-cut">{say(['快速跳转或执行指令', 'Quick Search / Command'])}</span>
        <kbd>Ctrl K</kbd>
      </button>
      <div className="tv-titlebar-end">
        <ConnectorPill />
        <div className="tv-window-buttons">{buttons}</div>
      </div>
      {/* Whatever a dialog asks, the window obeys. */}
      {dialog &&
        createPortal(
          <div ref={raise} popover="manual" className="tv-window-buttons">
            {buttons}
          </div>,
          dialog,
        )}
    </header>
  );
}

function WindowButtons({ controls, maximized }: { readonly controls: WindowControls; readonly maximized: boolean }) {
  const say = useBilingual();
  return windowCommands(maximized).map(({ command, name, icon }) => (
    <button
      key={command}
      type="button"
      aria-label={say(name)}
      title={say(name)}
      data-track={`shared/ui/DesktopTitleBar.${command}`}
      // As with the system's own buttons, the focus stays where it is in the page.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => controls[command]().catch(() => undefined)}
    >
      {icon}
    </button>
  ));
}

interface WindowCommand {
  readonly command: 'minimize' | 'maximizeOrRestore' | 'close';
  readonly name: Bilingual;
  readonly icon: ReactNode;
}

const windowCommands = (maximized: boolean): readonly WindowCommand[] => [
  { command: 'minimize', name: ['最小化', 'Minimize'], icon: <Minus className="tv-icon" aria-hidden /> },
  maximized
    ? { command: 'maximizeOrRestore', name: ['还原', 'Restore'], icon: <Copy className="tv-icon is-small is-restore" aria-hidden /> }
    : { command: 'maximizeOrRestore', name: ['最大化', 'Maximize'], icon: <Square className="tv-icon is-small" aria-hidden /> },
  { command: 'close', name: ['关闭窗口', 'Close window'], icon: <X className="tv-icon" aria-hidden /> },
];

type ConnectorView = Pick<ConnectorStatus, 'running' | 'state' | 'machineName'>;

function ConnectorPill() {
  const say = useBilingual();
  const [status, setStatus] = useState<ConnectorView>();
  useEffect(() => {
    const bridge = desktopBridge();
    return followHost((hear) => bridge?.onConnectorStatus?.(hear), readConnector, setStatus);
  }, []);

  const text = say(connectorText(status));
  return (
    <span className={status?.running ? 'tv-connector is-online' : 'tv-connector'} title={status?.machineName || text}>
      <span>{text}</span>
    </span>
  );
}

function connectorText(status: ConnectorView | undefined): Bilingual {
  if (status?.running) return ['连接器在线 · Codex', 'Codex Online'];
  if (status?.state === 'starting') return ['正在连接 Codex…', 'Starting Connector…'];
  return ['本地连接器待就绪', 'Connector Standby'];
}

async function readConnector(): Promise<ConnectorView | undefined> {
  const info = await desktopBridge()?.getConnectorInfo?.();
  if (!info?.ok) return undefined;
  return { running: info.running, state: info.running ? 'running' : 'idle', machineName: info.machineName };
}

/** Shows each state that the host tells of and, until the first, its answer to a question. Returns its stop. */
function followHost<State>(
  subscribe: (hear: (state: State) => void) => (() => void) | undefined,
  ask: () => Promise<State | undefined>,
  show: (state: State) => void,
): () => void {
  let isAnswerOld = false;
  const stop = subscribe((state) => {
    isAnswerOld = true;
    show(state);
  });
  ask().then(
    (state) => {
      if (state !== undefined && !isAnswerOld) show(state);
    },
    // The next event tells.
    () => undefined,
  );
  return () => {
    isAnswerOld = true;
    stop?.();
  };
}
