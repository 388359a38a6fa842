import { createWriteStream, type WriteStream } from 'node:fs';
import { mkdir, rename, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

const sizeLimit = 5 * 1024 * 1024;

/** The connector's error stream as a file, for the support. The connector works as well without it, so no failure leaves here. */
export function createConnectorLog(environment: NodeJS.ProcessEnv) {
  const folder = join(environment.LOCALAPPDATA ?? homedir(), 'VizidAiagentRunner', 'logs');
  const file = join(folder, 'connector-stderr.log');
  let stream: WriteStream | undefined;

  const close = async () => {
    const closing = stream;
    stream = undefined;
    if (closing && !closing.destroyed) await new Promise<void>((resolve) => closing.once('close', resolve).end());
  };

  return {
    /** Goes on in the file of the last start, unless that has grown too large. */
    async open() {
      await close();
      try {
        await mkdir(folder, { recursive: true });
        const size = await stat(file).then(
          (entry) => entry.size,
          () => 0,
        );
        if (size > sizeLimit) await rename(file, join(folder, 'connector-stderr.prev.log'));
        stream = createWriteStream(file, { flags: 'a' }).on('error', () => {});
      } catch {
        // No log then.
      }
    },
    write: (text: string) => stream?.write(`[${new Date().toISOString()}] ${text}`),
    close,
  };
}
