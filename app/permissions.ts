import { originOf } from './serviceOrigin.ts';
import type { HostWindow, PermissionRequest } from './window-host.ts';

const granted = ['media', 'notifications', 'fullscreen', 'clipboard-sanitized-write', 'loopback-network', 'local-network-access'];

/** The main window's page has a few permissions. A frame of another origin inside it has none. */
export function isPermitted(request: PermissionRequest, window: HostWindow | undefined, origin: string): boolean {
  if (window === undefined || request.window !== window) return false;
  return originOf(request.pageUrl) === origin && originOf(request.frameUrl) === origin && granted.includes(request.permission);
}
