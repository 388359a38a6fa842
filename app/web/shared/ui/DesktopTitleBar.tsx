import type { WindowControls } from '#app/bridge.ts';

/** Not built yet: the title bar of the desktop window. */
export const DesktopTitleBar = (_: { readonly controls: WindowControls }) => null;
