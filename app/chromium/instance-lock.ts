import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';

/**
 * One instance for each user-data folder. The first one listens at a name that the system frees with the process; a later one finds it
 * taken, leaves its command line there and gets false. When the first one doesn't want it any more, because it ends, the later one waits
 * for that end and takes its place.
 */
export async function claimInstance(
  userData: string,
  commandLine: readonly string[],
  onSecondStart: (commandLine: readonly string[]) => boolean,
): Promise<boolean> {
  const name = `\0telvaro-${createHash('sha256').update(userData).digest('hex')}`;
  const server = createServer({ allowHalfOpen: true }, (visitor) => {
    let text = '';
    visitor.setEncoding('utf8');
    visitor.on('data', (part: string) => {
      text += part;
    });
    visitor.on('end', () => {
      if (onSecondStart(text.split('\0'))) visitor.end('taken');
    });
    visitor.on('error', () => {});
  });
  const isFirst = await new Promise<boolean>((claimed, failed) => {
    server.once('listening', () => claimed(true));
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? claimed(false) : failed(error)));
    server.listen(name);
  });
  if (isFirst) return true;
  const isTaken = await new Promise<boolean>((settle) => {
    const first = connect(name, () => first.end(commandLine.join('\0')));
    first.on('data', () => settle(true));
    first.on('close', () => settle(false));
    first.on('error', () => {});
  });
  return isTaken ? false : claimInstance(userData, commandLine, onSecondStart);
}
