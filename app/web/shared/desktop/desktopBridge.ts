import type { DesktopBridge } from '#app/bridge.ts';

/** A host of another version may lack an operation, so callers test each one before they use it. */
export const desktopBridge = (): Partial<DesktopBridge> | undefined => window.telvaroDesktop;
