import { createHash } from 'node:crypto';
import { png } from '#local-service/core/png.ts';

const modules = 29;
const cornerCentres = [
  [3, 3],
  [modules - 4, 3],
  [3, modules - 4],
] as const;

/** A picture, as a data address, that looks like a code to scan. Nobody on this machine could read a real one. */
export function codePicture(content: string): string {
  const noise = createHash('shake256', { outputLength: modules * modules })
    .update(content)
    .digest();
  const places = [...Array(modules).keys()];
  // With one bit a pixel, a byte is a module eight pixels wide. So each row comes eight times.
  const rows = places.flatMap((y) => {
    const row = Buffer.from([0, ...places.map((x) => (isDark(x, y, noise) ? 0 : 255))]);
    return Array<Buffer>(8).fill(row);
  });
  const size = modules * 8;
  return `data:image/png;base64,${png(size, size, 'blackAndWhite', Buffer.concat(rows)).toString('base64')}`;
}

function isDark(x: number, y: number, noise: Buffer): boolean {
  const ring = Math.min(...cornerCentres.map(([cornerX, cornerY]) => Math.max(Math.abs(x - cornerX), Math.abs(y - cornerY))));
  return ring > 4 ? noise.readUInt8(y * modules + x) < 128 : ring !== 4 && ring !== 2;
}
