import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';

/**
 * One instance for each user-data folder. The first one listens at a name that the system frees with the process; a later one finds it
 * taken, leaves its command line there and gets false.
 */
export async function claimInstance(
  userData: string,
  commandLine: readonly string[],
  onSecondStart: (commandLine: readonly string[]) => void,
): Promise<boolean> {
  const name = `\0telvaro-${createHash('sha256').update(userData).digest('hex')}`;
  const server = createServer((visitor) => {
    let text = '';
    visitor.setEncoding('utf8');
    visitor.on('data', (part: string) => {
      text += part;
    });
    visitor.on('end', () => onSecondStart(text.split('\0')));
    visitor.on('error', () => {});
  });
  const isFirst = await new Promise<boolean>((claimed, failed) => {
    server.once('listening', () => claimed(true));
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? claimed(false) : failed(error)));
    server.listen(name);
  });
  if (isFirst) return true;
  const isDelivered = await new Promise<boolean>((delivered) => {
    const first = connect(name, () => first.end(commandLine.join('\0')));
    first.on('close', (failed) => delivered(!failed));
    first.on('error', () => {});
    first.resume();
  });
  // The first one ended in between.
  return isDelivered ? false : claimInstance(userData, commandLine, onSecondStart);
}
