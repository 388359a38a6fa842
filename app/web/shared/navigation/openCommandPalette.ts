export const openCommandPaletteEvent = 'telvaro:open-command-palette';

export const openCommandPalette = (): void => {
  window.dispatchEvent(new Event(openCommandPaletteEvent));
};
