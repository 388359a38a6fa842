import type { DesktopBridge } from '#app/bridge.ts';

/** A host of another version may lack an operation, so callers test each one before they use it. */
export const desktopBridge = (): Partial<DesktopBridge> | undefined => window.telvaroDesktop;

/** Tells the desktop host that a request was cancelled. The host passes requests on by itself, and would otherwise carry this one out. */
export const dropRequest = ({ 'X-Request-Id': requestId }: Readonly<Record<string, string>>): void => {
  if (requestId) void desktopBridge()?.dropRequest?.(requestId);
};
