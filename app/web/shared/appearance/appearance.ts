import type { Row } from '#web/shared/api/answerReaders.ts';
import { desktopBridge } from '#web/shared/desktop/desktopBridge.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { appearanceVariables } from './appearanceVariables.ts';
import { findPalette, type PaletteId, themePalettes } from './palettes.ts';

const displayModes = ['system', 'light', 'dark'] as const;

type DisplayMode = (typeof displayModes)[number];

export interface Appearance {
  readonly id: PaletteId;
  readonly mode: DisplayMode;
}

export const appearanceChangedEvent = 'telvaro:appearance-changed';

/** Grows with every choice made here. What the service answers to an older request must not undo a newer choice. */
export let appearanceRevision = 0;

/** A choice counts from the moment it is made, also while it is still on its way to the account. Gives its revision. */
export function beginAppearanceChoice(): number {
  appearanceRevision += 1;
  return appearanceRevision;
}

export function readAppearance(): Appearance {
  try {
    const stored = JSON.parse(localStorage.getItem(storeKey()) ?? '{}');
    return toAppearance(stored.id, stored.mode, 'light');
  } catch {
    return toAppearance(undefined, undefined, 'light');
  }
}

export function storeAppearance(appearance: Appearance): void {
  beginAppearanceChoice();
  try {
    localStorage.setItem(storeKey(), JSON.stringify(appearance));
  } catch {
    // Without storage the colours still apply to this page.
  }
  window.dispatchEvent(new Event(appearanceChangedEvent));
}

/** Applies the appearance that the account's settings hold. */
export function appearanceFromSettings(settings: Row): Appearance {
  const appearance = toAppearance(settings.paletteId, settings.theme, 'system');
  storeAppearance(appearance);
  applyAppearance(appearance);
  return appearance;
}

/** Applies what the user chooses in another window. Returns its stop. */
export function followOtherWindows(): () => void {
  const follow = ({ key }: StorageEvent) => {
    if (key !== storeKey()) return;
    beginAppearanceChoice();
    applyAppearance(readAppearance());
    window.dispatchEvent(new Event(appearanceChangedEvent));
  };
  window.addEventListener('storage', follow);
  return () => window.removeEventListener('storage', follow);
}

let following = new AbortController();

/**
 * Colours the page, and again whenever the system turns light or dark while the appearance follows it. The desktop host gives the window
 * behind the page the same mode.
 */
export function applyAppearance({ id, mode }: Appearance): void {
  const root = document.documentElement;
  const systemDark = matchMedia('(prefers-color-scheme: dark)');
  const paint = () => {
    const dark = mode === 'dark' || (mode === 'system' && systemDark.matches);
    root.dataset.theme = id;
    root.dataset.mode = dark ? 'dark' : 'light';
    for (const [name, value] of appearanceVariables(findPalette(id), dark)) root.style.setProperty(name, value);
    desktopBridge()?.setThemeMode?.(dark);
  };
  paint();
  following.abort();
  following = new AbortController();
  if (mode === 'system') systemDark.addEventListener('change', paint, { signal: following.signal });
}

const storeKey = () => `telvaro-ui-appearance-v1:${currentUserId() ?? 'guest'}`;

const toAppearance = (id: unknown, mode: unknown, usualMode: DisplayMode): Appearance => ({
  id: themePalettes.find((palette) => palette.id === id)?.id ?? '11',
  mode: displayModes.find((known) => known === mode) ?? usualMode,
});
