/*
 * Turns a palette and a mode into the list of style variables that `applyAppearance` sets on the
 * root element. Most colours come from the palette's roles, with exceptions for single ids and
 * fixed surfaces for the dark mode. The list has the same names for every palette and mode; since
 * the caller only sets variables and removes none, this is what keeps a colour of the former
 * palette from staying behind.
 */
import { assetUrl } from './assetUrl.ts';
import { paletteColorRoles, type ThemePalette } from './palettes.ts';

/** A value for both modes, or one for light and one for dark. */
type Variable = string | readonly [light: string, dark: string];

const lightInk = '#f1f5f9';

/** The style variables that carry a palette. The style sheets derive every other colour from them. */
export function appearanceVariables(palette: ThemePalette, dark: boolean): [name: string, value: string][] {
  const { id, primary, accent } = palette;
  const role = paletteColorRoles[id];
  // Changes light values only; in the dark this palette follows the common rules.
  const isCoolWhite = id === '11';
  const isBrandHeading = role.header === 'brand';
  const line = ['rgba(15, 23, 42, 0.09)', 'rgba(148, 163, 184, 0.14)'] as const;

  // Light comes first in each pair. In the dark, 04 swaps its filter '#FAEAD4' for '#1a2540' and,
  // as filter and action differ, takes the light ink. 01 uses '#F0382B' for both, so its filter
  // and white ink stay as they are.
  const variables: Record<`--${string}`, Variable> = {
    '--primary': primary,
    '--accent': role.action,
    '--companion': accent,
    '--accent-soft': [role.selected, mix(role.action, 18, 'transparent')],
    '--sidebar-texture': `url("${assetUrl(`${textureFolder(id)}/sidebar-texture.png`)}")`,
    '--on-accent': role.onAction,
    '--on-accent-small': role.onAction,
    '--nav-icon-filter': 'none',
    '--nav-selected': role.nav,
    '--nav-selected-ink': role.onNav,
    '--sidebar-selected-ink': [mix(role.tab, 78, 'black'), mix(role.tab, 52, 'white')],
    '--filter-fill': [role.filter, ['03', '04', '07'].includes(id) ? '#1a2540' : role.filter],
    '--filter-ink': [role.onFilter, role.filter === role.action ? role.onFilter : lightInk],
    '--filter-border': role.filterBorder,
    '--tab-accent': role.tab,
    '--selection-edge': role.selectionEdge,
    '--own-fill': [isCoolWhite ? '#eeebff' : role.own, ['05', '08'].includes(id) ? role.own : mix(role.action, 22, '#131d33')],
    '--own-ink': [role.onOwn, lightInk],
    '--chat-canvas': [isCoolWhite ? '#f7f9fe' : role.chat, '#080c17'],
    '--chat-heading-fill': isBrandHeading ? primary : ['#ffffff', '#0d1323'],
    '--chat-heading-ink': isBrandHeading ? '#ffffff' : ['#0f172a', lightInk],
    '--unread-fill': role.unread,
    '--unread-ink': role.onUnread,
    '--linked-fill': [role.linked, 'rgba(99, 102, 241, 0.12)'],
    '--linked-ink': [role.linkedInk, '#cbd5e1'],
    '--linked-border': [role.linkedBorder, 'rgba(148, 163, 184, 0.22)'],
    '--action-ink': [role.action, mix(role.action, 55, 'white')],
    '--surface': ['#ffffff', '#0e1526'],
    '--canvas': [isCoolWhite ? '#f5f7fc' : '#f3f6fa', '#070a13'],
    '--text': [isCoolWhite ? '#0f172a' : '#101b34', lightInk],
    '--muted': ['#64748b', '#8b9cb8'],
    '--line': line,
    '--surface-muted': [isCoolWhite ? '#f1f4fa' : '#eef2f7', '#151f36'],
    '--shell-border': ['rgba(15, 23, 42, 0.10)', 'rgba(148, 163, 184, 0.16)'],
    '--border-hover': [mix(role.action, 38, 'rgba(15, 23, 42, 0.18)'), mix(role.action, 48, 'rgba(148, 163, 184, 0.4)')],
    '--tv-line': line,
    '--divider': line,
    '--divider-active': [mix(role.action, 80, 'black'), mix(role.action, 65, 'white')],
    '--message-ink': [isCoolWhite ? '#1e293b' : '#2d3655', '#e6edf7'],
  };
  // The type is checked first because an index into a plain string would give a single character.
  // For '--surface' in the dark, index 1 gives '#0e1526'.
  return Object.entries(variables).map(([name, value]) => [name, typeof value === 'string' ? value : value[dark ? 1 : 0]]);
}

/**
 * The share belongs to the first colour and the rest to the other. The browser does the mixing, so
 * `other` may also be 'transparent' or an rgba value.
 */
const mix = (color: string, share: number, other: string) => `color-mix(in srgb, ${color} ${share}%, ${other})`;

/**
 * Palette 05 gives 'assets/design/themes/05'; 10 and 11 have folders outside that scheme.
 */
function textureFolder(id: ThemePalette['id']): string {
  if (id === '11') return 'assets/design';
  return id === '10' ? 'assets/design/peacock' : `assets/design/themes/${id}`;
}
