import type { Ask } from './page-menu.ts';

/** Takes the keys of a browser, of which Chromium leaves each to a window without tabs. Closing is for the host, as by the window's button. */
export function takeBrowserKeys(ask: Ask, developerTools: boolean): void {
  const closing = ['Ctrl W', 'Ctrl Shift W', 'Ctrl F4'];
  const browsing = [
    ...['Ctrl N', 'Ctrl Shift N', 'Ctrl T', 'Ctrl Shift T', 'Ctrl O', 'Ctrl S', 'F1'],
    ...['Ctrl H', 'Ctrl J', 'Ctrl D', 'Ctrl Shift D', 'Ctrl Shift O', 'Ctrl Shift A', 'Ctrl Shift M', 'Ctrl Shift DELETE', 'Shift ESCAPE'],
  ];
  const developing = ['F12', 'Ctrl Shift I', 'Ctrl Shift J', 'Ctrl Shift C', 'Ctrl U'];
  const taken = [...closing, ...browsing, ...(developerTools ? [] : developing)];
  const take = (event: KeyboardEvent) => {
    const { ctrlKey, altKey, shiftKey, key, repeat } = event;
    const name = [ctrlKey && 'Ctrl', altKey && 'Alt', shiftKey && 'Shift', key.toUpperCase()].filter(Boolean).join(' ');
    if (!taken.includes(name)) return;
    event.preventDefault();
    if (closing.includes(name) && !repeat) void ask('close');
  };
  // Before any handler of the page could end the event's way.
  window.addEventListener('keydown', take, true);
}
