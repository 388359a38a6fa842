import { png } from '#local-service/core/png.ts';

/** What people in the demo send each other. */
export const glossary = pdf([
  [
    'Glossary v3: home and storage',
    'HS-01  storage bin: with a lid; never "box"',
    'HS-02  rolling cart: has wheels; give the gap it fits',
    'HS-03  folding rack: say how flat it folds',
    'HS-04  moisture-proof: only with a test report',
    'Colours in lower case. Sizes in cm first, inches in brackets.',
  ],
  ['Before delivery', '1. Category and selling point within 60 characters', '2. Material and size at the end', '3. No word twice'],
]);

export const translations = new TextEncoder().encode(
  `\ufeff商品编号,中文标题,英文标题
HS-0121,窄缝收纳架 四层 带滚轮,"Slim rolling cart, 4 tiers, fits gaps from 18 cm"
HS-0122,折叠收纳箱 透明 66 升,"Folding storage bin, clear, 66 L"
HS-0123,防潮衣物袋 两只装,"Moisture-proof clothes bag, set of 2"
`,
);

const paper = [244, 246, 251] as const;
const card = [255, 255, 255] as const;
const accent = [91, 110, 225] as const;
const line = [214, 219, 232] as const;

/** Three screens side by side, as one draws them before the details. */
export const screenSketch = picture(720, 480, [
  [0, 0, 720, 480, paper],
  ...[36, 264, 492].flatMap((left, screen): Box[] => [
    [left, 36, 192, 408, card],
    [left, 36, 192, 44, screen === 0 ? accent : line],
    ...[104, 192, 280].map((top): Box => [left + 16, top, 160, 72, (top - 104) / 88 === screen ? accent : line]),
    [left + 56, 388, 80, 32, accent],
  ]),
]);

type Colour = readonly [red: number, green: number, blue: number];
type Box = readonly [left: number, top: number, width: number, height: number, colour: Colour];

/** A PNG picture made of boxes, each over those before it. */
function picture(width: number, height: number, boxes: readonly Box[]): Uint8Array<ArrayBuffer> {
  const rowLength = 1 + width * 3;
  const pixels = Buffer.alloc(rowLength * height);
  for (const [left, top, boxWidth, boxHeight, colour] of boxes) {
    const row = Buffer.from(Array(boxWidth).fill(colour).flat());
    for (let y = top; y < top + boxHeight; y += 1) row.copy(pixels, y * rowLength + 1 + left * 3);
  }
  return png(width, height, 'colour', pixels);
}

/** A PDF with a page for each list of lines; the first line is its heading. Latin letters only. */
function pdf(pages: readonly (readonly string[])[]): Uint8Array<ArrayBuffer> {
  const pageIds = pages.map((_, index) => 4 + index * 2);
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${pageIds.map((id) => `${id} 0 R`).join(' ')}] /Count ${pages.length} >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ...pages.flatMap((lines, index) => {
      const text = lines.map((line, row) => `/F1 ${row === 0 ? 20 : 11} Tf (${line.replace(/[()\\]/g, '\\$&')}) Tj T*`).join('\n');
      const content = `BT 56 780 Td 22 TL\n${text}\nET`;
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R >> >> /Contents ${5 + index * 2} 0 R >>`,
        `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
      ];
    }),
  ];
  let file = '%PDF-1.4\n';
  const offsets = objects.map((object, index) => {
    const offset = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(offset).padStart(10, '0')} 00000 n \n`;
  });
  const size = objects.length + 1;
  file += `xref\n0 ${size}\n0000000000 65535 f \n${offsets.join('')}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return new TextEncoder().encode(file);
}
