export const openCommandPaletteEvent = 'telvaro:open-command-palette';

/** Where it was asked for. The title bar has its button before the pages behind the sign-in bring the palette itself. */
let askedAt: string | undefined;

export const openCommandPalette = (): void => {
  askedAt = location.pathname;
  window.dispatchEvent(new Event(openCommandPaletteEvent));
};

/** Whether the user of this page has asked for it. Says so once. */
export function isPaletteAsked(): boolean {
  const isAsked = askedAt === location.pathname;
  askedAt = undefined;
  return isAsked;
}
