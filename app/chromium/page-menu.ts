import type { MenuEntry, MenuTarget } from '#app/window-host.ts';

/** Calls the host, or the window itself with "open", "menu", "edit" and "close". */
export type Ask = <Answer>(channel: string, ...argument: readonly unknown[]) => Promise<Answer>;

/** Draws the menu that the host wants. The page keeps its focus and its selection, on which the menu acts. */
export function addContextMenu(ask: Ask): void {
  const describe = (target: EventTarget | null): MenuTarget => {
    const element = target instanceof Element ? target : document.body;
    const selectedText = String(getSelection());
    const copy = selectedText !== '' && !element.matches('[type="password"]');
    return { editable: element.matches(':read-write'), selectedText, allowed: { cut: copy, copy, paste: true, selectAll: true } };
  };

  const show = (entries: readonly MenuEntry[], x: number, y: number) => {
    const frame = document.createElement('div');
    const root = frame.attachShadow({ mode: 'open' });
    const style = new CSSStyleSheet();
    style.replaceSync(`
      div { position: fixed; inset: auto; margin: 0; padding: 4px; border: 1px solid #8884; border-radius: 6px; background: Canvas;
        color: CanvasText; font: 13px system-ui; box-shadow: 0 4px 16px #0003 }
      button { display: block; width: 100%; padding: 5px 28px 5px 12px; border: 0; border-radius: 4px; background: none; color: inherit;
        font: inherit; text-align: start }
      button:hover { background: #8883 }
      button:disabled { background: none; opacity: 0.45 }
      hr { margin: 4px; border: 0; border-top: 1px solid #8884 }`);
    root.adoptedStyleSheets = [style];

    const menu = document.createElement('div');
    menu.popover = 'auto';
    menu.append(
      ...entries.map((entry) => {
        if (entry === 'separator') return document.createElement('hr');
        const { label, role, enabled } = entry;
        const item = Object.assign(document.createElement('button'), { textContent: label, disabled: !enabled });
        item.addEventListener('click', () => {
          menu.hidePopover();
          void ask('edit', role);
        });
        return item;
      }),
    );
    menu.addEventListener('mousedown', (event) => event.preventDefault());
    menu.addEventListener('toggle', ({ newState }) => newState === 'closed' && frame.remove());
    root.append(menu);
    document.documentElement.append(frame);
    menu.showPopover();
    menu.style.left = `${Math.min(x, innerWidth - menu.offsetWidth)}px`;
    menu.style.top = `${Math.min(y, innerHeight - menu.offsetHeight)}px`;
  };

  window.addEventListener('contextmenu', async (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const entries = await ask<readonly MenuEntry[]>('menu', describe(event.target));
    if (entries.length > 0) show(entries, event.clientX, event.clientY);
  });
}
