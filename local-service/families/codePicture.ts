import { createHash } from 'node:crypto';
import { crc32, deflateSync } from 'node:zlib';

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
  const png = [
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', Buffer.from([0, 0, 0, size, 0, 0, 0, size, 1, 0, 0, 0, 0])),
    chunk('IDAT', deflateSync(Buffer.concat(rows))),
    chunk('IEND', Buffer.alloc(0)),
  ];
  return `data:image/png;base64,${Buffer.concat(png).toString('base64')}`;
}

function isDark(x: number, y: number, noise: Buffer): boolean {
  const ring = Math.min(...cornerCentres.map(([cornerX, cornerY]) => Math.max(Math.abs(x - cornerX), Math.abs(y - cornerY))));
  return ring > 4 ? noise.readUInt8(y * modules + x) < 128 : ring !== 4 && ring !== 2;
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data]);
  const frame = Buffer.alloc(body.length + 8);
  frame.writeUInt32BE(data.length, 0);
  body.copy(frame, 4);
  frame.writeUInt32BE(crc32(body), body.length + 4);
  return frame;
}
