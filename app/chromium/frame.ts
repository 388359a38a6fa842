import { execFile } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';

const xprop = async (...command: readonly string[]) => (await promisify(execFile)('xprop', command)).stdout;

/**
 * Whether the desktop draws a title bar above the browser's window, so that the page needs none. It is known a moment after the window has
 * come. A desktop that can't be asked draws none, as far as anybody knows.
 */
export async function hasSystemFrame(processId: number): Promise<boolean> {
  try {
    for (let round = 0; round < 10; round += 1) {
      const [, windows] = (await xprop('-root', '_NET_CLIENT_LIST')).split('#');
      if (windows === undefined) return false;
      // The newest comes last.
      const newest = windows.trim().split(', ').at(-1);
      const facts = newest && (await xprop('-id', newest, '_NET_WM_PID', '_NET_FRAME_EXTENTS'));
      const [, owner, left, top] = /= (\d+)\n.*= (\d+), \d+, (\d+)/.exec(facts || '') ?? [];
      // A mere border is as thin above as at the sides.
      if (Number(owner) === processId) return Number(top) > Number(left);
      await wait(20);
    }
  } catch {
    // No display, or not this program.
  }
  return false;
}
