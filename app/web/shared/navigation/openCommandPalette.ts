export const openCommandPaletteEvent = 'telvaro:open-command-palette';

/** The path on which the user has asked for the palette. The button in the title bar is there before the palette has loaded. */
let askedAt: string | undefined;

export const openCommandPalette = (): void => {
  askedAt = location.pathname;
  window.dispatchEvent(new Event(openCommandPaletteEvent));
};

/** Whether the user has asked for the palette on this page before it was there. True only once. */
export function isPaletteAsked(): boolean {
  const isAsked = askedAt === location.pathname;
  askedAt = undefined;
  return isAsked;
}
