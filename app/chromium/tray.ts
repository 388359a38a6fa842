import type { Tray, TrayOptions } from '#app/window-host.ts';

/**
 * Linux desktops share no tray. The program that started the host can stand in for one: it is told the tooltip, and sends the label of a
 * menu item, or an empty text for a click on the icon.
 */
export function createStarterTray({ tooltip, menu, onClick }: TrayOptions): Tray {
  const setTooltip = (text: string) => process.send?.({ tooltip: text });
  process.on('message', (label) => {
    if (label === '') onClick();
    for (const item of menu) if (item !== 'separator' && item.label === label) item.click();
  });
  setTooltip(tooltip);
  return { setTooltip };
}
