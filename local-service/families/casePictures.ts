import { fileAnswer } from '#local-service/core/answers.ts';
import { anyone, type Endpoints } from '#local-service/core/family.ts';
import { found } from '#local-service/core/refusal.ts';

type Shape = readonly [left: number, top: number, width: number, height: number, colour: string, round?: number];

const [paper, card, line, accent, warm, green] = ['#f1f3f9', '#fff', '#d5dae8', '#5b6ee1', '#e07a5f', '#3d9970'];
const places = (count: number) => [...Array(count).keys()];

/** Drawings of finished work, each with its name and what it is made of. */
const pictures = new Map<string, readonly [title: string, shapes: readonly Shape[]]>([
  [
    'screens',
    [
      '三个页面的改稿',
      places(3).flatMap((screen): Shape[] => [
        [18 + screen * 70, 20, 62, 140, card, 6],
        [18 + screen * 70, 20, 62, 22, screen === 1 ? accent : line, 6],
        ...places(3).map((row): Shape => [24 + screen * 70, 50 + row * 32, 50, 25, row === screen ? accent : line, 4]),
      ]),
    ],
  ],
  [
    'dashboard',
    [
      '经营看板首页',
      [
        ...places(3).map((tile): Shape => [18 + tile * 70, 18, 62, 34, card, 4]),
        [18, 62, 202, 100, card, 4],
        ...[34, 52, 44, 70, 62, 84].map((height, bar): Shape => [34 + bar * 30, 154 - height, 18, height, bar === 5 ? warm : accent, 2]),
      ],
    ],
  ],
  [
    'icons',
    [
      '一套流程图标',
      places(12).map(
        (at): Shape => [28 + (at % 4) * 50, 22 + Math.floor(at / 4) * 50, 34, 34, at % 5 === 0 ? accent : line, at % 3 === 0 ? 17 : 8],
      ),
    ],
  ],
  [
    'listing',
    [
      '商品详情页文案',
      [
        [18, 18, 90, 144, warm, 6],
        [34, 62, 58, 56, card, 28],
        ...[96, 70, 88, 80, 52].map((width, row): Shape => [122, 24 + row * 20, width, row === 0 ? 12 : 8, row === 0 ? accent : line, 3]),
        [122, 134, 64, 24, green, 12],
      ],
    ],
  ],
  [
    'letter',
    [
      '译文与原文对照',
      places(2).flatMap((side): Shape[] => [
        [18 + side * 106, 14, 96, 152, card, 3],
        ...places(8).map(
          (row): Shape => [28 + side * 106, 26 + row * 16, row % 4 === 3 ? 44 : 76, 6, side === 1 && row === 2 ? warm : line, 2],
        ),
      ]),
    ],
  ],
  [
    'steps',
    [
      '拆成四步的流程',
      places(4).flatMap((step): Shape[] => [
        [20 + step * 52, 30 + step * 30, 44, 30, step === 3 ? green : accent, 6],
        [40 + step * 52, 60 + step * 30, 4, 18, line],
      ]),
    ],
  ],
]);

/** What people show of their earlier work in the demo. */
export function casePictures() {
  const endpoints: Endpoints = {
    'GET /profile/case/:name': anyone(({ path }) => {
      const [, shapes] = found(pictures.get(path.text('name')), '图片不存在');
      return fileAnswer(drawing(shapes), 'image/svg+xml');
    }),
  };
  return { endpoints };
}

/** The entries under which a record names them. */
export const caseMedia = (names: readonly string[]) =>
  names.map((name) => ({ url: `/profile/case/${name}`, type: 'image', name: pictures.get(name)?.[0] }));

const drawing = (shapes: readonly Shape[]) => `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="720" viewBox="0 0 240 180">
<rect width="240" height="180" fill="${paper}"/>
${shapes.map(([x, y, width, height, colour, round = 0]) => `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${round}" fill="${colour}"/>`).join('\n')}
</svg>`;
