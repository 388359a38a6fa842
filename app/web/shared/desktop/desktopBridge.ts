import type { DesktopBridge } from '#app/bridge.ts';

/** A host of another version may lack an operation, so callers test each one before they use it. */
export const desktopBridge = (): Partial<DesktopBridge> | undefined => window.telvaroDesktop;

/** The desktop host sends requests on by itself. Without this word, what was cancelled would go on there. */
export const dropRequest = ({ 'X-Request-Id': requestId }: Readonly<Record<string, string>>): void => {
  if (requestId) void desktopBridge()?.dropRequest?.(requestId);
};
